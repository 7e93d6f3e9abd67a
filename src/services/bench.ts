import { setTimeout as sleep } from 'node:timers/promises';

import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { HOSTED_LIMITS } from '../../backend/channelLimits';
import { sql } from '../../backend/sql';
import { BarePhone } from '../../test/barePhone';
import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import { atLeast, within } from '../../test/measure';
import { ownServer } from '../../test/ownServer';
import { done, type Person, signUp } from '../../test/people';
import { chunksOf } from '../utils/chunksOf';

const BARE = 1_000;
const REAL = 3;
/** They mustn't be a rush by themselves. */
const STARTS_AT_ONCE = 20;
const STARTS_EVERY_MS = 800;
const GROUP = 200;
const TEXTS = 60;
const MINUTE_MS = 60_000;

const { database, url } = await ownServer({ channelLimits: HOSTED_LIMITS });
const bare: BarePhone[] = [];
const real: ChatPhone[] = [];
const groups: string[] = [];
let writer: Person;

async function makeGroup(members: string[]): Promise<string> {
  const [group] = await database.run<{ id: string }>(sql`
    insert into public.conversations (kind, title, created_by)
    values ('group', 'Harbour', ${writer.id}) returning id`);
  await database.run(sql`
    insert into public.conversation_members (conversation_id, user_id)
    select ${group?.id}::uuid, member::uuid
    from jsonb_array_elements_text(${[writer.id, ...members]}) member`);
  return group?.id ?? '';
}

beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  writer = await signUp('Amal', url);
  // Where they would hear who types, had they as many chats as people have.
  await database.run(sql`
    create policy "typing of bare phones" on realtime.messages to authenticated
    using (realtime.topic() like 'typing %')`);
  for (let place = 0; place < REAL; place += 1) {
    const phone = await newChatPhone(`phone ${place}`, {
      url,
      with: () => import('../crypto/encryptByDefault'),
    });
    // What the bare phones hear is readable.
    await phone.app.useEncryptByDefaultStore.getState().setEnabled(false);
    real.push(phone);
  }
  while (bare.length < BARE) {
    const some = Array.from({ length: STARTS_AT_ONCE }, () =>
      BarePhone.start(url),
    );
    bare.push(...(await Promise.all(some)));
    await sleep(STARTS_EVERY_MS);
  }
  const people = [
    ...real.map(({ userId }) => userId),
    ...bare.map(({ id }) => id),
  ];
  for (const members of chunksOf(people, GROUP - 1))
    groups.push(await makeGroup(members));
  await vi.waitUntil(
    () => bare.every(({ isFlowing }) => isFlowing),
    MINUTE_MS * 3,
  );
  vi.restoreAllMocks();
});

afterAll(() => bare.forEach((phone) => phone.stop()));

const write = (chat: string) =>
  done(
    writer.client
      .from('messages')
      .insert({
        client_message_id: crypto.randomUUID(),
        conversation_id: chat,
        sender_id: writer.id,
        content: 'Hello',
      })
      .select('id')
      .single(),
  ).then(({ id }) => String(id));

test('200 people of a group get 60 texts in a minute', async () => {
  const [group = ''] = groups;
  const members = bare.slice(0, GROUP - REAL - 1);
  const sentAt = new Map<string, number>();
  for (let text = 0; text < TEXTS; text += 1) {
    const since = Date.now();
    sentAt.set(await write(group), since);
    await sleep(Math.max(0, since + MINUTE_MS / TEXTS - Date.now()));
  }
  await sleep(10_000);
  const delays = members.flatMap(({ known }) =>
    [...sentAt].map(([id, since]) => (known.get(id) ?? Infinity) - since),
  );
  within('slowest of the texts', Math.max(...delays) / 1_000, 5, 's');
  const sentAway = bare.reduce((sum, phone) => sum + phone.sentAway, 0);
  within('phones sent away', sentAway, 0, '');
  for (const phone of real)
    atLeast(
      'texts on a real phone',
      (await phone.texts(group)).length,
      TEXTS,
      '',
    );
});

test('1,000 phones come back after a minute without a network', async () => {
  const modes: string[] = [];
  for (const { app } of real)
    app.RealtimeManager.onModeChange((mode) => modes.push(mode));
  const phones = [...bare, ...real];
  phones.forEach((phone) => phone.setOnline(false));
  const missed = await Promise.all(groups.map(write));
  await sleep(MINUTE_MS);
  const since = Date.now();
  phones.forEach((phone) => phone.setOnline(true));
  await sleep(MINUTE_MS);
  const next = await Promise.all(groups.map(write));
  // One in a thousand may be turned away just then, and catches up.
  await sleep(25_000);

  const knows = (ids: string[], until: number) =>
    bare.filter(({ known }) =>
      ids.some((id) => (known.get(id) ?? Infinity) < until),
    ).length;
  atLeast(
    'phones with what they missed',
    knows(missed, since + MINUTE_MS),
    bare.length,
    '',
  );
  atLeast('phones with the next', knows(next, Infinity), bare.length, '');
  for (const phone of real) {
    const texts = await phone.read(groups[0] ?? '');
    const ids = texts.map(({ id }) => id);
    expect(ids).toEqual(expect.arrayContaining([missed[0], next[0]]));
  }
  expect(modes).not.toContain('legacy');
});
