import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { noteFirstSight } from '../../../../e2e/firstSight';
import { editDatabase } from '../../../../e2e/phoneDatabase';
import {
  openPhoneInUse,
  pause,
  type PhoneInUse,
} from '../../../../e2e/phoneInUse';
import { middleOf, within } from '../../../../test/measure';
import { sodium } from '../../../platform/sodium.web';

const TURNS = 3;
/** The application waits that long for another letter. */
const PAUSE_MS = 250;
const FOUND = '[data-testid=message-hit], [data-testid=bare-hit]';

/** Texts that stand far back among those that are searched, by place. */
const RARE = { 3_000: 'كنا أمام البحر', 3_900: 'There was quince jam' };
const SEARCHES = {
  'first search after a start': 'garden',
  'a frequent word': 'letter',
  'several words': 'letter woke bread',
  'an Arabic word, far back': 'البحر',
  'a rare word, far back': 'quince',
};

let phone: PhoneInUse;
let page: Page;

beforeAll(async () => {
  phone = await openPhoneInUse({ watch: () => undefined });
  page = phone.page;
  await editDatabase(page, (database) => {
    for (const [place, text] of Object.entries(RARE)) {
      const { id, key } = database
        .prepare(
          `SELECT m.id, k.session_key AS key
           FROM messages AS m JOIN plain_keys AS k USING (conversation_id)
           ORDER BY m.created_at DESC LIMIT 1 OFFSET ?`,
        )
        .get(Number(place)) as { id: string; key: string };
      const nonce = sodium.randomBytes(24);
      const sealed = sodium.aeadEncryptText(
        text,
        '',
        nonce,
        sodium.fromBase64(key),
      );
      database
        .prepare('UPDATE messages SET content = ? WHERE id = ?')
        .run(sealed, id);
    }
  });
}, 300_000);

afterAll(() => phone?.close());

declare global {
  var typedAt: number;
}

const noteInput = () =>
  addEventListener('input', ({ timeStamp }) => (typedAt = timeStamp), {
    capture: true,
    once: true,
  });

/** From the last letter until the first message that was found can be seen. */
async function search(text: string): Promise<number> {
  await page.locator('input').first().fill('');
  await page.locator(FOUND).first().waitFor({ state: 'detached' });
  await pause(500);
  await page.evaluate(() => void (globalThis.shownAt = undefined));
  await page.evaluate(noteFirstSight, FOUND);
  await page.evaluate(noteInput);
  await page.keyboard.insertText(text);
  await page.waitForFunction(() => globalThis.shownAt);
  return page.evaluate(() => (globalThis.shownAt ?? NaN) - typedAt);
}

/** The times of all searches after a start. */
async function searchAll(address: string): Promise<number[]> {
  await page.goto('about:blank');
  await page.goto(address);
  await page.locator('input').first().waitFor();
  await pause(3_000);
  const times: number[] = [];
  for (const text of Object.values(SEARCHES)) times.push(await search(text));
  return times;
}

test('a search is as quick as a bare scan', async () => {
  await phone.slowDown();
  const own: number[][] = [];
  const bare: number[][] = [];
  for (let turn = 0; turn < TURNS; turn += 1) {
    bare.push(await searchAll(`${phone.bareUrl}#search`));
    own.push(await searchAll(new URL('/', phone.bareUrl).href));
  }
  for (const [index, name] of Object.keys(SEARCHES).entries()) {
    const middle = (turns: number[][]) =>
      middleOf(turns.map((times) => times[index] ?? NaN));
    const ownMs = middle(own) - PAUSE_MS;
    const bareMs = middle(bare);
    console.info(`${name}: ${ownMs.toFixed()} ms against ${bareMs.toFixed()}`);
    within(`${name} / bare`, ownMs / bareMs, 2);
  }
});
