import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { clientOf } from '../../../../e2e/clientOf';
import { addYearsOfUse, sealMessages } from '../../../../e2e/longUse';
import { slowDown } from '../../../../e2e/phone';
import { editDatabase } from '../../../../e2e/phoneDatabase';
import { pause } from '../../../../e2e/phoneInUse';
import { openPhoneOnDisk } from '../../../../e2e/phoneOnDisk';
import { serveBuild } from '../../../../e2e/serveBuild';
import { signUp } from '../../../../e2e/signUp';
import { button } from '../../../../e2e/talk';
import { newLargeGroup } from '../../../../test/largeGroup';
import { within } from '../../../../test/measure';
import { sodium } from '../../../platform/sodium.web';

const MESSAGES = 10_000;

let page: Page;
let close = () => {};

beforeAll(async () => {
  const application = await serveBuild();
  close = application.close;
  page = await openPhoneOnDisk(application.url);
  await signUp(page, 'Amal Haddad');
  const { client } = await clientOf(page);
  const { group, people } = await newLargeGroup(client, 2);
  await page.goto(application.url);
  await page.getByText('The whole village').waitFor();
  await pause(2_000);
  await sodium.ready;
  await editDatabase(page, (database) => {
    const peerId = people[0]?.id ?? '';
    addYearsOfUse(database, {
      chats: 1,
      messages: MESSAGES,
      longChat: { id: group, peerId, messages: MESSAGES },
    });
    database
      .prepare(
        `UPDATE messages SET content = '#harbour the beginning' WHERE id IN (
           SELECT id FROM messages WHERE conversation_id = ?
           ORDER BY created_at LIMIT 3)`,
      )
      .run(group);
    database
      .prepare(
        `INSERT INTO conversation_topics VALUES (?, 'harbour', 'harbour', '', '', NULL)`,
      )
      .run(group);
    database
      .prepare('DELETE FROM local_session_keys WHERE conversation_id = ?')
      .run(group);
    sealMessages(database);
  });
}, 300_000);

afterAll(() => close());

/** Runs in the page: from pressing the topic until its messages can be seen. */
async function readTopic(): Promise<{ ms: number; longestFrame: number }> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const chip = [...document.querySelectorAll('[role=button]')].find(
    ({ textContent }) => textContent === '#harbour',
  ) as HTMLElement;
  const since = performance.now();
  let longestFrame = 0;
  let frame = since;
  chip.click();
  while (!document.body.textContent.includes('the beginning')) {
    await nextFrame();
    const now = performance.now();
    longestFrame = Math.max(longestFrame, now - frame);
    frame = now;
  }
  return { ms: frame - since, longestFrame };
}

test('a topic from the beginning of a long chat is found while the screen goes on', async () => {
  const groupIsOpen = async () => {
    await button(page, '#harbour').waitFor();
    await pause(3_000);
  };
  await page.getByText('The whole village').click();
  await groupIsOpen();
  await slowDown(page);
  const first = await page.evaluate(readTopic);
  within('first look through 10,000 messages', first.ms, 8_000, 'ms');
  within('… longest frame meanwhile', first.longestFrame, 200, 'ms');
  await page.reload();
  await groupIsOpen();
  within('… from then on', (await page.evaluate(readTopic)).ms, 700, 'ms');
});
