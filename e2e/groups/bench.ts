import type { SupabaseClient } from '@supabase/supabase-js';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, test } from 'vitest';

import { newDevice } from '../../test/crowd';
import { encryptedPhone } from '../../test/encryptedPhone';
import { allOf, newLargeGroup } from '../../test/largeGroup';
import { middleOf, within } from '../../test/measure';
import { done, type Person } from '../../test/people';
import { watchChat } from '../chatMeasures';
import { clientOf } from '../clientOf';
import { watchFrames } from '../frames';
import { slowDown } from '../phone';
import { pause } from '../phoneInUse';
import { openPhoneOnDisk } from '../phoneOnDisk';
import { serveBuild } from '../serveBuild';
import { signUp } from '../signUp';
import { button, field, write } from '../talk';

const OTHERS = 199;

let page: Page;
let owner: SupabaseClient;
let group: string;
let people: Person[];
let close = () => {};

beforeAll(async () => {
  const application = await serveBuild();
  close = application.close;
  page = await openPhoneOnDisk(application.url);
  await page.addInitScript(watchChat);
  await signUp(page, 'Amal Haddad');
  owner = (await clientOf(page)).client;
  ({ group, people } = await newLargeGroup(owner, OTHERS));
  await page.goto(application.url);
  await page.getByText('The whole village').click();
  await write(page, 'Who comes?');
  await pause(5_000);
  await slowDown(page);
  await field(page).click();
}, 300_000);

afterAll(() => close());

async function keyTimes(text: string): Promise<number[]> {
  await page.evaluate(() => measures.start());
  await page.keyboard.type(text, { delay: 60 });
  return (await page.evaluate(() => measures.stop())).keyMs;
}

test('writing in a group of 200 is as quick as in a chat of two', async () => {
  const plain = await keyTimes('I bring the bread, and you');
  within('key press to letter', middleOf(plain), 16, 'ms');
  const mention = await keyTimes(' @villager11 @villager @v');
  within('… after "@"', middleOf(mention), 16, 'ms');

  const { id } = await done(
    owner
      .from('messages')
      .select('id')
      .eq('conversation_id', group)
      .eq('message_type', 'text')
      .single(),
  );
  const seen = { target_conversation: group, target_messages: [id] };
  let isOver = false;
  const receipts = allOf(people, async ({ client }) => {
    await done(client.rpc('mark_messages_delivered', seen));
    await done(client.rpc('mark_messages_read', seen));
  }).finally(() => (isOver = true));
  const meanwhile: number[] = [];
  while (!isOver) meanwhile.push(...(await keyTimes(' and then')));
  await receipts;
  within('… while 400 receipts come in', middleOf(meanwhile), 16, 'ms');
});

test('no frame waits while the group gets a new key', async () => {
  const tablet = await encryptedPhone('tablet', {
    linkedTo: { supabase: owner },
  });
  await tablet.ensureDeviceRegistered();
  await allOf(people, async ({ id: user_id, client }) => {
    const { device, ...keys } = newDevice(tablet.sodium);
    await done(
      client.from('devices').upsert({ id: device, user_id }).select('id'),
    );
    await client.rpc('register_device_identity_keys', {
      target_device: device,
      signing_public_key: keys.signing_key,
      kx_public_key: keys.kx_key,
      kx_signature: keys.kx_signature,
    });
  });
  await tablet.learnChat(group);
  await tablet.SessionKeyService.activateEncryption(group);

  const longest: number[] = [];
  for (const { client } of people.slice(0, 5)) {
    await done(
      client.rpc('leave_conversation', { target_conversation: group }),
    );
    await pause(2_000);
    // The text is drawn by then.
    const isBegun = page.waitForResponse(/list_conversation_member_devices/);
    const isMade = page.waitForResponse(/advance_conversation_epoch/);
    await write(page, 'Among ourselves');
    await isBegun;
    await page.evaluate(watchFrames);
    await isMade;
    longest.push(await page.evaluate(() => longestFrame));
  }
  within('longest frame while a key is made', middleOf(longest), 50, 'ms');
});

/** Runs in the page: from the server's answer until the first member can be seen. */
async function timeAfterAnswer(): Promise<number> {
  const nextFrame = () => new Promise(requestAnimationFrame);
  const member = '[data-testid^=group-member-]';
  while (!document.querySelector(member)?.checkVisibility()) await nextFrame();
  // The next frame begins when this one can be seen.
  await nextFrame();
  const shownAt = performance.now();
  const answer = performance
    .getEntriesByType('resource')
    .filter(({ name }) => /conversation_members.*profiles/.test(name))
    .at(-1) as PerformanceResourceTiming;
  return shownAt - answer.responseEnd;
}

test('who is in a group of 200 stands as soon as the server has told', async () => {
  const asked = /conversation_members.*profiles/;
  const times: number[] = [];
  await button(page, 'Go back').click();
  for (const group_title of ['Harbour', 'Garden', 'Market', 'Mill', 'Well']) {
    // The answer waits until the page does.
    let answer = () => {};
    const isAwaited = new Promise<void>((resolve) => (answer = resolve));
    await page.route(asked, async (route) => {
      await isAwaited;
      await route.continue();
    });
    const member_ids = people.map(({ id }) => id);
    await done(
      owner.rpc('create_group_conversation', { group_title, member_ids }),
    );
    await page.getByText(group_title).click();
    await button(page, 'View profile').click();
    await page.getByText('Members', { exact: true }).waitFor();
    await pause(1_000);
    const time = page.evaluate(timeAfterAnswer);
    answer();
    times.push(await time);
    await page.unroute(asked);
    await button(page, 'Go back').click();
    await button(page, 'Go back').click();
  }
  within('answer to first members', middleOf(times), 150, 'ms');
});
