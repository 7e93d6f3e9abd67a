import { randomUUID } from 'node:crypto';

import { beforeAll, expect, test } from 'vitest';

import { openChat, readChat, write } from './chats';
import {
  done,
  newGroup,
  type Person,
  refused,
  signUp,
} from '../../test/people';

let amal: Person, omar: Person, stranger: Person;
beforeAll(async () => {
  [amal, omar, stranger] = [
    await signUp('Amal'),
    await signUp('Omar'),
    await signUp('Sami'),
  ];
});

test('keeps a message once, in order, and from strangers', async () => {
  // Both tap on each other's name at the same time.
  const [chat, same] = await Promise.all([
    openChat(amal, omar),
    openChat(omar, amal),
  ]);
  expect(chat).toBe(same);

  const client_message_id = randomUUID();
  const first = await done(write(amal, chat, { client_message_id }));
  expect(await refused(write(amal, chat, { client_message_id }))).toBe('23505');
  const [second, third] = await Promise.all([
    done(write(omar, chat)),
    done(write(amal, chat, { content: 'Bye' })),
  ]);
  const times = (await readChat(omar, chat)).map(
    ({ created_at }) => created_at,
  );
  expect(times).toEqual(
    [first, second, third].map(({ created_at }) => created_at).sort(),
  );
  expect(new Set(times).size).toBe(3);

  expect(await refused(write(stranger, chat))).toBe('42501');
  expect(await refused(write(omar, chat, { sender_id: amal.id }))).toBe(
    '42501',
  );
  expect(await refused(write(amal, chat, { message_type: 'system' }))).toBe(
    '42501',
  );
  expect(await readChat(stranger, chat)).toEqual([]);
});

test('lets senders edit and delete, and keeps earlier versions till then', async () => {
  const chat = await openChat(amal, omar);
  const { id } = await done(write(amal, chat, { content: 'Tomorow' }));
  const update = (person: Person, fields: object) =>
    person.client.from('messages').update(fields).eq('id', id).select('id');
  const change = (person: Person, fields: object) =>
    done(update(person, fields));
  const versions = () =>
    done(
      omar.client
        .from('message_edits')
        .select('previous_content')
        .eq('message_id', id),
    );
  const long_ago = '2020-01-01T00:00:00Z';

  expect(await change(omar, { content: 'Never', edited_at: long_ago })).toEqual(
    [],
  );
  await change(amal, { content: 'Tomorrow', edited_at: long_ago });
  const edited = (await readChat(omar, chat)).at(-1);
  expect(edited?.content).toBe('Tomorrow');
  // The server's time, by which others ask for changes.
  expect(edited?.edited_at).toSatisfy((at: string) => at > edited!.created_at);
  expect(await versions()).toEqual([{ previous_content: 'Tomorow' }]);

  await change(amal, { content: null, deleted_at: long_ago });
  await change(amal, { content: null, deleted_at: long_ago });
  expect(await refused(update(amal, { content: 'Back again' }))).toBe(
    'This message was deleted.',
  );
  const gone = (await readChat(omar, chat)).at(-1);
  expect(gone).toMatchObject({ id, content: null });
  expect(gone?.deleted_at).not.toBeNull();
  expect(await versions()).toEqual([]);
});

test('notes receipts, reactions and single openings', async () => {
  const chat = await openChat(amal, omar);
  const message = await done(
    write(amal, chat, { message_type: 'view_once_image', content: null }),
  );
  const ids = { target_conversation: chat, target_messages: [message.id] };
  const receipts = (person: Person) =>
    done(
      person.client
        .from('message_receipts')
        .select('user_id, delivered_at, read_at')
        .eq('message_id', message.id),
    );

  const choose = (read_receipts: boolean) =>
    done(
      omar.client
        .from('user_settings')
        .upsert({ user_id: omar.id, privacy: { read_receipts } }),
    );
  await choose(false);
  await done(omar.client.rpc('mark_messages_read', ids));
  const [delivered] = await receipts(amal);
  expect(delivered).toMatchObject({ user_id: omar.id, read_at: null });
  await choose(true);
  await done(omar.client.rpc('mark_messages_read', ids));
  const [read] = await receipts(amal);
  expect(read?.delivered_at).toBe(delivered?.delivered_at);
  expect(read?.read_at).not.toBeNull();
  // Nobody has a receipt for an own message, and strangers none at all.
  await done(amal.client.rpc('mark_messages_read', ids));
  expect(await receipts(amal)).toHaveLength(1);
  expect(await refused(stranger.client.rpc('mark_messages_read', ids))).toBe(
    'You are not in this chat.',
  );

  const react = (person: Person, target_emoji: string) =>
    refused(
      person.client.rpc('toggle_message_reaction', {
        target_message: message.id,
        target_emoji,
      }),
    );
  for (const emoji of ['👍', '❤️', '👍']) await react(omar, emoji);
  expect(await react(stranger, '👍')).toBe('This message is gone.');
  const reactions = await done(
    amal.client.from('message_reactions').select('emoji, user_id'),
  );
  expect(reactions).toEqual([{ emoji: '❤️', user_id: omar.id }]);

  const open = ({ client }: Person) =>
    refused(
      client
        .from('view_once_opens')
        .insert({ message_id: message.id, conversation_id: chat }),
    );
  expect(await open(omar)).toBe('not refused');
  expect(await open(omar)).toBe('23505');
  expect(await open(amal)).toBe('42501');
  expect(await open(stranger)).toBe('42501');
  const opened = await done(
    amal.client.from('view_once_opens').select('user_id'),
  );
  expect(opened).toEqual([{ user_id: omar.id }]);
});

test('notes in one go what came in several chats, but not in those of others', async () => {
  const lina = await signUp('Lina');
  const send = async (from: Person, to: Person) =>
    (await done(write(from, await openChat(from, to)))).id;
  const sent = [await send(amal, lina), await send(omar, lina)];
  const foreign = await send(amal, omar);
  const own = await send(lina, amal);
  const marked = { target_messages: [foreign, own, ...sent] };
  const receipts = ({ client }: Person) =>
    done(
      client
        .from('message_receipts')
        .select('message_id, user_id, delivered_at, read_at')
        .in('message_id', marked.target_messages)
        .order('message_id'),
    );

  await done(lina.client.rpc('mark_delivered_in_chats', marked));
  const noted = await receipts(lina);
  expect(noted.map(({ message_id }) => message_id)).toEqual(sent.sort());
  expect(noted[0]).toMatchObject({ user_id: lina.id, read_at: null });
  await done(lina.client.rpc('mark_delivered_in_chats', marked));
  expect(await receipts(lina)).toEqual(noted);
  expect(await receipts(amal)).toHaveLength(1);
});

test('hands out what a phone missed, chat by chat', async () => {
  const [alone, omarsChat] = [await signUp('Lina'), await openChat(amal, omar)];
  const chat = await openChat(amal, alone);
  const sent: string[] = [];
  for (let count = 0; count < 5; count += 1)
    sent.push((await done(write(amal, chat))).id);

  type Page = {
    messages: { id: string; created_at: string }[];
    more: boolean;
  };
  const received: string[] = [];
  let cursor = '';
  for (let more = true; more;) {
    const page = await done<Page>(
      alone.client.rpc('sync_messages', {
        cursors: [
          { c: chat, t: cursor },
          { c: omarsChat, t: '' },
        ],
        max_rows: 2,
      }),
    );
    received.push(...page.messages.map(({ id }) => id));
    cursor = page.messages.at(-1)?.created_at ?? cursor;
    ({ more } = page);
  }
  expect(received).toEqual(sent);
});

test('holds to the rules of a group', async () => {
  const group = await newGroup(amal, 'Family', [omar]);
  const moderate = (rules: object) =>
    done(
      amal.client.rpc('update_group_moderation', {
        group_id: group,
        new_admins_only_send: null,
        new_slow_mode_seconds: null,
        ...rules,
      }),
    );

  const edit = ({ client }: Person, { id }: { id: string }, fields = {}) =>
    refused(
      client
        .from('messages')
        .update({ content: 'CANCELLED', ...fields })
        .eq('id', id)
        .select('id')
        .single(),
    );
  const remove = { content: null, deleted_at: new Date().toISOString() };

  const [older, photo, newest, unwanted] = [
    await done(write(omar, group)),
    await done(write(omar, group, { message_type: 'image' })),
    await done(write(omar, group)),
    await done(write(omar, group, { message_type: 'image' })),
  ];
  const fromAmal = await done(write(amal, group));
  await moderate({ new_admins_only_send: true });
  expect(await refused(write(omar, group))).toBe('42501');
  expect(await edit(omar, newest)).toBe('42501');
  expect(await edit(omar, unwanted, remove)).toBe('not refused');
  await done(write(amal, group));
  expect(await edit(amal, fromAmal)).toBe('not refused');

  await moderate({ new_admins_only_send: false, new_slow_mode_seconds: 60 });
  expect(await edit(omar, older)).toBe('42501');
  expect(await edit(omar, photo)).toBe('42501');
  expect(await edit(omar, newest)).toBe('not refused');
  expect(await edit(omar, older, remove)).toBe('not refused');
  expect(await edit(amal, fromAmal)).toBe('not refused');
  const slowed = await refused(write(omar, group));
  expect(slowed).toMatch(/Try again in \d+ seconds/);
  await moderate({ new_slow_mode_seconds: 0 });
  await done(write(omar, group));
  await moderate({ new_slow_mode_seconds: 60 });
  // No final refusal: the message goes out by itself when the time is up.
  expect(await refused(write(omar, group))).toMatch(/Try again in \d+ seconds/);
  await done(write(amal, group));
  await done(write(amal, group));
});

test('stops what a blocked person writes to the blocker', async () => {
  const [lina, sami] = [await signUp('Lina'), await signUp('Sami')];
  const chat = await openChat(lina, sami);
  const { id } = await done(write(sami, chat));
  const photo = await done(write(sami, chat, { message_type: 'image' }));
  await done(
    lina.client
      .from('blocked_users')
      .insert({ blocker_id: lina.id, blocked_id: sami.id }),
  );
  expect(await refused(write(sami, chat))).toBe('42501');
  const edit = sami.client
    .from('messages')
    .update({ content: 'Answer me' })
    .eq('id', id);
  expect(await refused(edit)).toBe('42501');
  // Its preview shows whatever he likes.
  const file = sami.client.from('attachments').insert({
    message_id: photo.id,
    conversation_id: chat,
    storage_bucket: 'chat-media',
    storage_path: `${sami.id}/${chat}/photo.jpg`,
    mime_type: 'image/jpeg',
    byte_size: 7,
  });
  expect(await refused(file)).toBe('42501');
  const { id: from_lina } = await done(write(lina, chat));
  const words = { target_message: from_lina, target_emoji: 'Answer me' };
  const react = sami.client.rpc('toggle_message_reaction', words);
  expect(await refused(react)).toBe('42501');
  expect(await openChat(sami, lina)).toBe(chat);
  const block = (...people: Person[]) =>
    refused(
      amal.client
        .from('blocked_users')
        .insert(people.map(({ id }) => ({ blocked_id: id }))),
    );
  expect(await block(amal)).toBe("You can't block yourself.");
  expect(await block(lina, sami)).toBe('You can block one person at a time.');
});
