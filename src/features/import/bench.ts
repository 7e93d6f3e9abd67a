import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { watchFrames } from '../../../e2e/frames';
import { browserMemory } from '../../../e2e/memory';
import { slowDown } from '../../../e2e/phone';
import { pause } from '../../../e2e/phoneInUse';
import { openPhoneOnDisk } from '../../../e2e/phoneOnDisk';
import { serveBuild } from '../../../e2e/serveBuild';
import { moveIn, openPhoneOf } from '../../../e2e/signUp';
import { button, choose, findByUsername } from '../../../e2e/talk';
import { watchDatabase } from '../../../e2e/watchDatabase';
import { middleOf, within } from '../../../test/measure';
import { exportedChat, writeExport } from '../../../test/whatsAppExport';

const MESSAGES = 40_000;
const ARCHIVE_BYTES = 500_000_000;
const READINGS = 5;
/** By then all messages of a chat have come, or gone. */
const SETTLING_MS = 15_000;

const folder = mkdtempSync(join(tmpdir(), 'export-'));
const archive = join(folder, 'WhatsApp Chat with Omar.zip');
let application: { url: string; close: () => void };
let page: Page;

beforeAll(async () => {
  const content = exportedChat(MESSAGES);
  const chat = { name: 'WhatsApp Chat with Omar.txt', content };
  await writeExport(archive, [chat], { mediaBytes: ARCHIVE_BYTES });
  application = await serveBuild();
  const { url: address } = application;
  const { context, username } = await openPhoneOf('Omar Darwish', { address });
  await context.close();
  page = await openPhoneOnDisk(address);
  await moveIn(page, 'Amal Haddad', address);
  await findByUsername(page, username, 'Omar Darwish');
  await pause(3_000);
  await slowDown(page);
}, 300_000);

afterAll(() => {
  application?.close();
  rmSync(folder, { recursive: true });
});

/** From choosing the archive to the question, in milliseconds. */
async function read(): Promise<number> {
  await button(page, 'Chat options').click();
  await button(page, 'Move chat from WhatsApp').click();
  const choosing = page.waitForEvent('filechooser');
  await button(page, 'Choose file').click();
  const chooser = await choosing;
  await page.evaluate(watchFrames);
  const since = performance.now();
  await chooser.setFiles(archive);
  await page.getByText('Which name is you?').waitFor();
  return performance.now() - since;
}

/** Reads the chat and moves it, until its messages are here. */
async function move(): Promise<void> {
  await read();
  await page.getByRole('radio', { name: 'Amal' }).click();
  await page.evaluate(watchFrames);
  await button(page, 'Move').click();
  const moved = page.getByText('40,000 messages moved from WhatsApp');
  await moved.waitFor();
  await moved.waitFor({ state: 'detached' });
}

test('an exported chat of 500 MB is moved in little memory', async () => {
  const browser = await page.context().newCDPSession(page);
  // With memory to spare, browsers leave much lying that nothing needs any more.
  const tidy = () => browser.send('HeapProfiler.collectGarbage');
  await tidy();
  const before = browserMemory();
  let most = before;
  let isMoved = false;
  const moving = move().finally(() => (isMoved = true));
  while (!isMoved) {
    await tidy();
    most = Math.max(most, browserMemory());
    await pause(500);
  }
  await moving;
  within('memory from choosing it to the end', most - before, 100, 'MiB');
});

test('it is moved without holding up the page', async () => {
  await move();
  const longest = await page.evaluate(() => longestFrame);
  within('longest frame while it is moved and taken in', longest, 250, 'ms');
});

test('it goes with its card without holding up the database', async () => {
  const card = page.getByRole('button', { name: /^Chat moved from WhatsApp/ });
  await pause(SETTLING_MS);
  await choose(card.last(), 'Delete');
  // The database's own thread is never slowed down, and the page would add its time.
  await slowDown(page, 1);
  await page.evaluate(watchDatabase);
  await button(page, 'Delete for everyone').click();
  await pause(SETTLING_MS);
  await slowDown(page);
  const longest = await page.evaluate(() => longestAnswer);
  within('longest answer of the database while it goes', longest, 250, 'ms');
});

test('it is read at once', async () => {
  const times: number[] = [];
  const frames: number[] = [];
  for (let reading = 0; reading < READINGS; reading += 1) {
    times.push(await read());
    frames.push(await page.evaluate(() => longestFrame));
    await button(page, 'Cancel').click();
    await pause(1_000);
  }
  within('choosing an archive to the question', middleOf(times), 3_000, 'ms');
  within('longest frame while it is read', middleOf(frames), 250, 'ms');
});
