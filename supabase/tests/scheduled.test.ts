import { randomUUID } from 'node:crypto';

import { expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { ownServer } from '../../test/ownServer';
import {
  done,
  keepContact,
  newGroup,
  type Person,
  refused,
  signUp,
} from '../../test/people';
import { claimToken, pushesTo } from '../../test/pushes';
import { runJob } from '../../test/runJob';
import { openChat, readChat, write } from './chats';

const { url, database } = await ownServer();
const [amal, omar] = [await signUp('Amal', url), await signUp('Omar', url)];
await keepContact(omar, amal);

const inMinutes = (minutes: number) =>
  new Date(Date.now() + minutes * 60_000).toISOString();

const schedule = (
  sender: Person,
  conversation_id: string,
  content: string,
  fields: object = {},
) =>
  sender.client
    .from('scheduled_messages')
    .insert({
      id: randomUUID(),
      conversation_id,
      sender_id: sender.id,
      client_message_id: randomUUID(),
      content,
      encryption_version: 0,
      key_epoch: 0,
      send_at: inMinutes(5),
      ...fields,
    })
    .select('id')
    .single();

/** Their time has come. */
const sendAll = async () => {
  await database.run(sql`
    update public.scheduled_messages set try_at = now() where state = 'pending'`);
  await runJob('scheduled messages', url);
};

const outcomes = async (person: Person) =>
  Object.fromEntries(
    (
      await done(
        person.client
          .from('scheduled_messages')
          .select('id, state, failure_reason'),
      )
    ).map(({ id, state, failure_reason }) => [id, failure_reason ?? state]),
  ) as Record<string, string>;

const texts = async (reader: Person, chat: string) =>
  (await readChat(reader, chat))
    .filter(({ message_type }) => message_type === 'text')
    .map(({ content }) => content);

test('sends at the chosen time for a writer who has signed out', async () => {
  const writer = await signUp('Rami', url);
  const chat = await openChat(writer, omar);
  await claimToken(omar);
  const { id } = await done(schedule(writer, chat, 'Happy birthday'));
  await runJob('scheduled messages', url);
  expect(await texts(omar, chat)).toEqual([]);

  await writer.client.auth.signOut();
  await sendAll();
  await sendAll();
  expect(await texts(omar, chat)).toEqual(['Happy birthday']);
  const [message] = await readChat(omar, chat);
  expect((await pushesTo(omar, url)).map(({ data }) => data.messageId)).toEqual(
    [message?.id],
  );
  expect(
    await database.run(sql`
      select state, content from public.scheduled_messages where id = ${id}`),
  ).toEqual([{ state: 'sent', content: '' }]);
});

test('refuses what its writer couldn’t send by then, and sends the rest', async () => {
  const dina = await signUp('Dina', url);
  const groups = {
    removed: await newGroup(amal, 'Family', [dina]),
    adminsOnly: await newGroup(amal, 'Family', [dina]),
    encrypted: await newGroup(amal, 'Family', [dina]),
    slow: await newGroup(amal, 'Family', [dina]),
    open: await newGroup(amal, 'Family', [dina]),
  };
  const blocked = await openChat(dina, omar);
  const friend = await signUp('Rana', url);
  const gone = await openChat(dina, friend);
  const ids: Record<string, string> = {};
  for (const [name, chat] of Object.entries({ ...groups, blocked, gone }))
    ids[name] = (await done(schedule(dina, chat, name))).id;

  await done(
    amal.client.rpc('remove_group_member', {
      group_id: groups.removed,
      member_id: dina.id,
    }),
  );
  await done(omar.client.from('blocked_users').insert({ blocked_id: dina.id }));
  await done(friend.client.rpc('delete_own_account'));
  await done(write(dina, groups.slow));
  const change = (id: string, changes: object) =>
    database.run(sql`
      set local session_replication_role = replica;
      update public.conversations set
        admins_only_send = coalesce((${changes}::jsonb ->> 'admins')::boolean, false),
        encryption_version = coalesce((${changes}::jsonb ->> 'version')::integer, 0),
        slow_mode_seconds = coalesce((${changes}::jsonb ->> 'slow')::integer, 0)
      where id = ${id}`);
  await change(groups.adminsOnly, { admins: true });
  await change(groups.encrypted, { version: 1 });
  await change(groups.slow, { slow: 3600 });

  await sendAll();
  const after = await outcomes(dina);
  expect(
    Object.fromEntries(
      Object.entries(ids).map(([name, id]) => [name, after[id]]),
    ),
  ).toEqual({
    removed: 'You are no longer in this chat.',
    adminsOnly: 'Only admins can write in this group.',
    encrypted: 'This chat is encrypted now. Edit the message to send it.',
    blocked: "This message can't be delivered.",
    gone: 'This person is not here any more.',
    slow: 'pending',
    open: 'sent',
  });
  expect(await refused(schedule(dina, gone, 'Hello?'))).toBe('42501');
  expect(await texts(amal, groups.open)).toEqual(['open']);

  // It goes when the hour is over, not at each look.
  await runJob('scheduled messages', url);
  expect(await texts(amal, groups.slow)).toEqual(['Hello']);
  await change(groups.slow, {});
  await sendAll();
  expect(await texts(amal, groups.slow)).toEqual(['Hello', 'slow']);
});

test('a person changes only their own, and only while it waits', async () => {
  const chat = await openChat(amal, omar);
  const { id } = await done(schedule(amal, chat, 'See you'));
  const change = async ({ client }: Person, values: object) => {
    const { data, error } = await client
      .from('scheduled_messages')
      .update(values)
      .eq('id', id)
      .select('id');
    return error ? error.code : data.length;
  };
  expect(await outcomes(omar)).toEqual({});
  expect(await change(omar, { state: 'cancelled' })).toBe(0);
  for (const state of ['sending', 'sent', 'failed'])
    expect(await change(amal, { state })).toBe('42501');
  expect(await change(amal, { send_at: inMinutes(0) })).toBe('P0001');
  expect(await change(amal, { content: 'See you soon' })).toBe(1);
  expect(await change(amal, { state: 'cancelled' })).toBe(1);
  expect(await change(amal, { state: 'pending' })).toBe(0);
  await sendAll();
  expect(await texts(omar, chat)).toEqual([]);

  const stranger = await signUp('Nora', url);
  expect(await refused(schedule(stranger, chat, 'Hi'))).toBe('42501');
  expect(
    await refused(schedule(stranger, chat, 'Hi', { sender_id: amal.id })),
  ).toBe('42501');

  for (let count = 0; count < 5; count += 1)
    await done(schedule(amal, chat, 'x'.repeat(100_000)));
  await database.run(sql`
    insert into public.scheduled_messages
      (conversation_id, sender_id, client_message_id, content, send_at, try_at)
    select ${chat}, ${amal.id}, gen_random_uuid(), 'More', now() + interval '1 day',
      now() + interval '1 day'
    from generate_series(1, 95)`);
  expect(await refused(schedule(amal, chat, 'One too many'))).toMatch(
    /^Too many/,
  );
});
