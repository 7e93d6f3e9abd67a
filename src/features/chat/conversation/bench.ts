import type { CDPSession, Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, inject, test } from 'vitest';

import { watchChat } from '../../../../e2e/chatMeasures';
import { addYearsOfUse, sealMessages } from '../../../../e2e/longUse';
import { openPhone } from '../../../../e2e/phone';
import { editDatabase } from '../../../../e2e/phoneDatabase';
import { openPhoneOnDisk } from '../../../../e2e/phoneOnDisk';
import { signUp } from '../../../../e2e/signUp';
import { serveApplication } from '../../../../scripts/serve.mjs';
import { buildForBrowser } from '../../../../scripts/steps.mjs';
import { middleOf, within } from '../../../../test/measure';
import { sodium } from '../../../platform/sodium.web';

/** A phone of some years ago, beside the machine that measures. */
const SLOWER = 4;
const CHATS = 1_000;
const MESSAGES = 100_000;
const LONG_CHAT = 10_000;
/** How far back the finger goes, and what that is on the screen. */
const SCROLLED_BACK = 5_000;
const ROW_HEIGHT = 80;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

let application: { url: string; close: () => void };
let page: Page;
let friend: Page;
let devtools: CDPSession;

const setSpeed = (rate: number) =>
  devtools.send('Emulation.setCPUThrottlingRate', { rate });

type Point = { x: number; y: number };
const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: Point) =>
  devtools.send('Input.dispatchTouchEvent', {
    type,
    touchPoints: point ? [point] : [],
  });

/** As a finger does it: a tester's own tap makes the page work as well. */
async function tap({ x, y }: Point): Promise<void> {
  await touch('touchStart', { x, y });
  await pause(60);
  await touch('touchEnd');
}

const rows = () => page.getByTestId('chat-row');

async function openChat(row: Locator): Promise<number> {
  const box = await row.boundingBox();
  if (!box) throw new Error('The row has gone');
  await tap({ x: box.x + 150, y: box.y + box.height / 2 });
  await page.waitForURL('**/conversation/**');
  const ms = await page.evaluate(() => measures.opened());
  await pause(1_500);
  return ms;
}

/** A row that a finger reaches: they don't stand in the order of the list. */
const rowInView = () =>
  rows().evaluateAll((all) =>
    all.findIndex((row) => {
      const { top } = row.getBoundingClientRect();
      return top > 200 && top < 450;
    }),
  );

async function goBack(): Promise<void> {
  await page.goBack();
  await rows().first().waitFor();
  await pause(1_000);
}

/** Resting the finger before it is lifted leaves the list where it is. */
async function pullDown({ restMs = 0 } = {}): Promise<void> {
  await touch('touchStart', { x: 180, y: 80 });
  for (let y = 140; y <= 560; y += 60) {
    void touch('touchMove', { x: 180, y });
    await pause(14);
  }
  await pause(restMs);
  await touch('touchEnd');
}

const write = async (from: Page, text: string) => {
  await from.getByLabel('Write a message...').fill(text);
  await from.getByRole('button', { name: 'Send message' }).click();
};

beforeAll(async () => {
  application = await serveApplication({
    folder: await buildForBrowser(),
    port: 0,
    backendUrl: inject('backendUrl'),
  });
  const address = application.url;
  page = await openPhoneOnDisk(address);
  ({ page: friend } = await openPhone({ address }));
  await signUp(page, 'Amal Haddad');
  await signUp(friend, 'Omar Nasser');
  await friend.goto(`${address}/directory`);
  await friend.getByRole('searchbox').fill('Amal Haddad');
  await friend.getByText('Amal Haddad').first().click();
  await write(friend, 'Hello');
  await page.getByText('Hello').waitFor();

  await page.addInitScript(watchChat);
  await sodium.ready;
  await editDatabase(page, (database) => {
    const { id, peer } = database
      .prepare(`SELECT conversation_id AS id, sender_id AS peer FROM messages`)
      .get() as { id: string; peer: string };
    addYearsOfUse(database, {
      chats: CHATS,
      messages: MESSAGES,
      longChat: { id, peerId: peer, messages: LONG_CHAT },
    });
    sealMessages(database);
  });
  await page.getByTestId('chat-row').first().waitFor();
  await pause(5_000);
  devtools = await page.context().newCDPSession(page);
}, 300_000);

afterAll(() => application?.close());

test('a chat opens at once', async () => {
  await setSpeed(SLOWER);
  const known: number[] = [];
  const unknown: number[] = [];
  for (let round = 0; round < 6; round += 1)
    for (let row = 0; row < 4; row += 1) {
      const ms = await openChat(rows().nth(row));
      if (round > 0) known.push(ms);
      await goBack();
    }
  await page.mouse.move(180, 300);
  await page.mouse.wheel(0, 3_000);
  for (let round = 0; round < 8; round += 1) {
    await page.mouse.wheel(0, 300);
    await pause(1_500);
    unknown.push(await openChat(rows().nth(await rowInView())));
    await goBack();
  }
  await page.mouse.wheel(0, -9_000);
  await pause(1_500);
  await setSpeed(1);
  within('tap to messages, from memory', middleOf(known), 100, 'ms');
  within('tap to messages, from the phone', middleOf(unknown), 250, 'ms');
});

test('writing and receiving draw only what changes', async () => {
  await setSpeed(SLOWER);
  within(
    'tap to a chat of 10,000',
    await openChat(rows().filter({ hasText: 'Omar Nasser' })),
    250,
    'ms',
  );
  await page.getByLabel('Write a message...').click();
  await page.evaluate(() => measures.start());
  await page.keyboard.type('Are you there already', { delay: 60 });
  const typed = await page.evaluate(() => measures.stop());
  within('key press to letter', middleOf(typed.keyMs), 16, 'ms');
  within('rows drawn by typing', typed.redrawn.length, 0, 'rows');

  await write(friend, 'One');
  await page.getByText('One', { exact: true }).waitFor();
  await pause(2_000);
  await page.evaluate(() => measures.start());
  await write(friend, 'Two');
  await page.getByText('Two', { exact: true }).waitFor();
  await pause(2_000);
  const received = await page.evaluate(() => measures.stop());
  within(
    'other rows drawn by a received message',
    new Set(received.redrawn).size,
    1,
    'rows',
  );
});

test('scrolling back never shows a blank screen', async () => {
  await page.evaluate(() => measures.start());
  let height = 0;
  while (height < SCROLLED_BACK * ROW_HEIGHT) {
    for (let drag = 0; drag < 10; drag += 1) await pullDown();
    ({ height } = await page.evaluate(() => measures.place()));
  }
  const { covered } = await page.evaluate(() => measures.stop());
  const blank = covered.filter((part) => part < 0.5).length;
  within('frames with less than half of the chat', blank, 0, 'frames');

  await pullDown({ restMs: 300 });
  const before = await page.evaluate(() => measures.place());
  await pause(2_000);
  const after = await page.evaluate(() => measures.place());
  const moved = Math.abs(after.top - before.top);
  within('moved by older messages that came', moved, 1, 'points');
});
