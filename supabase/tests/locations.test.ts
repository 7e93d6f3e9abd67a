import { beforeEach, expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { linkBrowser } from '../../test/linkBrowser';
import { ownServer } from '../../test/ownServer';
import {
  done,
  newClient,
  newGroup,
  type Person,
  refused,
  signUp,
} from '../../test/people';
import { runJob } from '../../test/runJob';
import { openChat } from './chats';

const { url, database } = await ownServer();

type Client = Person['client'];

let amal: Person;
let omar: Person;
let lina: Person;
let group: string;
beforeEach(async () => {
  [amal, omar, lina] = [
    await signUp('Amal', url),
    await signUp('Omar', url),
    await signUp('Lina', url),
  ];
  group = await newGroup(amal, 'Hike', [omar, lina]);
});

const inMinutes = (minutes: number) =>
  new Date(Date.now() + minutes * 60_000).toISOString();

const say =
  (what: 'start' | 'move') =>
  (client: Client, ends: string, place: object = {}, chat = group) =>
    client.rpc(`${what}_location`, {
      target_conversation: chat,
      ...{ lat: 33.9, lng: 35.5, accuracy: 12, ends },
      ...place,
    });
const [start, move] = [say('start'), say('move')];
const stop = (client: Client, ends: string) =>
  done(client.rpc('stop_location', { target_conversation: group, ends }));

/** Where the reader sees Amal now; null: nowhere. */
async function seenBy({ client }: Person, chat = group) {
  const [row] = await done(
    client
      .from('live_locations')
      .select('latitude, longitude, stopped_at')
      .eq('conversation_id', chat)
      .eq('user_id', amal.id),
  );
  return row && row.stopped_at === null ? [row.latitude, row.longitude] : null;
}

test('a position is seen by the chat until it is stopped, which nothing late undoes', async () => {
  const ends = inMinutes(15);
  expect(await done(start(amal.client, ends))).toBe(true);
  expect(await done(move(amal.client, ends, { lat: 34 }))).toBe(true);
  expect(await seenBy(omar)).toEqual([34, 35.5]);
  const stranger = await signUp('Rami', url);
  expect(await seenBy(stranger)).toBeNull();
  expect((await start(stranger.client, ends)).data).toBe(false);

  // By the computer, which didn't begin it.
  const computer = newClient(url);
  await linkBrowser(computer, amal.client, url);
  await stop(computer, ends);
  expect(await seenBy(omar)).toBeNull();
  for (const again of [start, move])
    expect((await again(amal.client, ends)).data).toBe(false);

  // One that is stopped before its beginning has arrived, also after one that ran out.
  const next = inMinutes(20);
  for (const end of [inMinutes(19), next]) {
    await stop(amal.client, end);
    expect((await start(amal.client, end)).data).toBe(false);
    await database.run(sql`
      update public.live_locations set stopped_at = null, expires_at = now()`);
  }
  // What is stopped late doesn't take its successor along.
  await done(start(amal.client, inMinutes(25)));
  await stop(amal.client, next);
  expect(await seenBy(omar)).toEqual([33.9, 35.5]);
});

test.each([
  ['beyond the earth', { lng: 1e15 }],
  ['no number', { lat: 'NaN' }],
  ['a text', { lat: 'here' }],
  ['for longer than can be chosen', { ends: inMinutes(9 * 60) }],
])('a position that is %s is refused', async (_, place) => {
  const ends = inMinutes(15);
  expect(await refused(start(amal.client, ends, place))).not.toBe(
    'not refused',
  );
  expect(await seenBy(omar)).toBeNull();
});

test('a sharing ends with whatever gave the right to it', async () => {
  const ends = inMinutes(15);
  await done(start(amal.client, ends));
  const direct = await openChat(amal, omar);
  // Another one ends the first.
  expect((await start(amal.client, ends, {}, direct)).data).toBe(true);
  expect(await seenBy(omar)).toBeNull();
  expect(await seenBy(omar, direct)).not.toBeNull();

  await done(
    omar.client
      .from('blocked_users')
      .insert({ blocker_id: omar.id, blocked_id: amal.id })
      .select('blocked_id'),
  );
  expect(await seenBy(omar, direct)).toBeNull();
  for (const again of [start, move])
    expect((await again(amal.client, ends, {}, direct)).data).toBe(false);

  const later = inMinutes(16);
  await done(start(amal.client, later));
  await done(
    amal.client.rpc('remove_group_member', {
      group_id: group,
      member_id: lina.id,
    }),
  );
  expect([await seenBy(lina), await seenBy(omar)]).toEqual([
    null,
    [33.9, 35.5],
  ]);
  await amal.client.auth.signOut();
  expect(await seenBy(omar)).toBeNull();
});

test('nothing is left a day after the end', async () => {
  await done(start(amal.client, inMinutes(15)));
  const ageBy = async (hours: number) => {
    await database.run(sql`
      update public.live_locations
      set expires_at = now() - ${`${hours} hours`}::interval`);
    await runJob('forget old positions', url);
    return seenBy(omar);
  };
  expect(await ageBy(23)).not.toBeNull();
  expect(await ageBy(25)).toBeNull();
});
