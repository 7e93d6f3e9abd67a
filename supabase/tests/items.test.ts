import { randomUUID } from 'node:crypto';

import { beforeAll, expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { ownServer } from '../../test/ownServer';
import {
  done,
  newGroup,
  type Person,
  refused,
  signUp,
} from '../../test/people';
import { runJob } from '../../test/runJob';
import { openChat, write } from './chats';

const { database, url } = await ownServer();

let amal: Person, omar: Person, lina: Person, stranger: Person, group: string;
beforeAll(async () => {
  [amal, omar, lina, stranger] = [
    await signUp('Amal', url),
    await signUp('Omar', url),
    await signUp('Lina', url),
    await signUp('Sami', url),
  ];
  group = await newGroup(amal, 'Friends', [omar, lina]);
});

const call = ({ client }: Person, procedure: string, values: object) =>
  client.rpc(procedure, values);

type Options = { id: string; label: string }[];
type Poll = { id: string; options: Options };
type List = { id: string; items: { id: string; label: string }[] };

/** What each kind is started with, besides its chat and message. */
const kinds = {
  poll: {
    question: 'Where?',
    labels: ['Sea', 'City', 'Home'],
    allows_multiple: false,
  },
  event: {
    event_title: 'Dinner',
    event_description: null,
    event_start: '2027-10-05T18:30:00Z',
    event_end: null,
    event_location: 'Home',
  },
  checklist: { list_title: 'Shopping', labels: ['Milk', 'Tea'] },
  ttt_game: {},
};
type Kind = keyof typeof kinds;

const start = (who: Person, kind: Kind, values: object = {}) =>
  call(who, `create_${kind}`, {
    target_conversation: group,
    client_message: randomUUID(),
    ...kinds[kind],
    ...values,
  });

test('people vote, and change their mind where one answer counts', async () => {
  const poll = async (allows_multiple: boolean) => {
    const { id, options } = await done<Poll>(
      start(amal, 'poll', { allows_multiple }),
    );
    const vote = (who: Person, option = 0) =>
      call(who, 'vote_in_poll', {
        target_poll: id,
        target_option: options[option]?.id,
      });
    return { id, options, vote };
  };
  const one = await poll(false);
  expect(one.options.map(({ label }) => label)).toEqual([
    'Sea',
    'City',
    'Home',
  ]);
  await done(one.vote(omar, 0));
  await done(one.vote(amal, 0));
  expect(await done(one.vote(omar, 1))).toEqual({
    id: one.id,
    question: 'Where?',
    allows_multiple: false,
    closes_at: null,
    total_votes: 2,
    options: [
      { ...one.options[0], votes: 1, selected_by_me: false },
      { ...one.options[1], votes: 1, selected_by_me: true },
      { ...one.options[2], votes: 0, selected_by_me: false },
    ],
  });

  const several = await poll(true);
  await done(several.vote(omar, 0));
  await done(several.vote(omar, 2));
  expect(await done(several.vote(omar, 2))).toMatchObject({ total_votes: 2 });

  const mixed = { target_poll: one.id, target_option: several.options[0]?.id };
  expect((await call(omar, 'vote_in_poll', mixed)).data).toBeNull();
});

test('people answer an invitation, and its maker checks them in once', async () => {
  const id = await done<string>(start(amal, 'event'));
  const answer = (who: Person, answer: string) =>
    done(call(who, 'respond_to_event', { target_event: id, answer }));
  const checkIn = (who: Person, attendee: Person) =>
    call(who, 'check_in_event', { target_event: id, attendee: attendee.id });

  await answer(lina, 'maybe');
  await answer(omar, 'declined');
  expect(await answer(omar, 'going')).toEqual({
    id,
    title: 'Dinner',
    description: null,
    starts_at: '2027-10-05T18:30:00+00:00',
    ends_at: null,
    location: 'Home',
    my_response: 'going',
    going: 1,
    maybe: 1,
    declined: 0,
  });

  const ticket = { display_name: 'Omar', event_title: 'Dinner' };
  for (const already_checked_in of [false, true])
    expect(await done(checkIn(amal, omar))).toEqual([
      { ...ticket, already_checked_in },
    ]);
  expect(await done(checkIn(amal, lina))).toEqual([]);
  expect(await refused(checkIn(omar, omar))).toMatch(/Only who made/);
});

test('people tick off a list and add to it', async () => {
  const id = await done<string>(start(amal, 'checklist'));
  const { items } = await done<List>(
    call(omar, 'checklist_state', { target_checklist: id }),
  );
  const [milk, tea] = items;
  const tick = (who: Person, is_done: boolean) =>
    done(call(who, 'set_checklist_item', { target_item: milk?.id, is_done }));
  await tick(omar, true);
  await tick(lina, true);

  const bread = { new_item: randomUUID(), item_label: 'Bread' };
  const add = () =>
    done(call(lina, 'add_checklist_item', { target_checklist: id, ...bread }));
  await add();
  expect(await add()).toEqual({
    id,
    title: 'Shopping',
    items: [
      { ...milk, done: true, done_by: omar.id },
      tea,
      { id: bread.new_item, label: 'Bread', done: false, done_by: null },
    ],
  });
  expect(await tick(omar, false)).toMatchObject({
    items: [{ done: false, done_by: null }, {}, {}],
  });
});

test.each([
  ['X', 'a row', [4, 1, 5, 2, 6]],
  ['O', 'a column', [1, 3, 2, 6, 4, 9]],
  ['X', 'a diagonal', [3, 1, 5, 2, 7]],
  ['X', 'the last cell', [1, 2, 3, 4, 5, 6, 8, 7, 9]],
  ['draw', 'nothing', [1, 2, 3, 5, 4, 6, 8, 7, 9]],
])('a game ends for %s with %s', async (winner, _, cells) => {
  const target_game = await done<string>(start(amal, 'ttt_game'));
  const move = (who: Person, cell: number) =>
    call(who, 'ttt_move', { target_game, cell });
  expect(await refused(move(omar, 5))).toBe('Not your turn.');
  for (const [turn, cell] of cells.entries()) {
    const state = await done<object>(move(turn % 2 ? omar : amal, cell));
    const isLast = turn === cells.length - 1;
    expect(state).toMatchObject({ winner: isLast ? winner : null });
    if (isLast) continue;
    // Lina comes too late for a seat.
    expect(await refused(move(turn % 2 ? omar : amal, 9))).toBe(
      'Not your turn.',
    );
    if (turn > 0) expect(await refused(move(lina, 9))).toBe('Not your turn.');
    expect(await refused(move(turn % 2 ? amal : omar, cell))).toMatch(/empty/);
  }
  expect(await refused(move(amal, 9))).toBe('This game is over.');
  expect(
    await done(call(lina, 'ttt_game_state', { target_game })),
  ).toMatchObject({ x_player: amal.id, o_player: omar.id });
});

const changes: Record<Kind, (id: string, poll?: Poll) => [string, object]> = {
  poll: (id, poll) => [
    'vote_in_poll',
    { target_poll: id, target_option: poll?.options[0]?.id },
  ],
  event: (id) => ['respond_to_event', { target_event: id, answer: 'maybe' }],
  checklist: (id) => [
    'add_checklist_item',
    { target_checklist: id, new_item: randomUUID(), item_label: 'Salt' },
  ],
  ttt_game: (id) => ['ttt_move', { target_game: id, cell: 1 }],
};
const reads: Record<Kind, (id: string) => [string, object]> = {
  poll: (id) => ['poll_result', { target_poll: id }],
  event: (id) => ['event_result', { target_event: id }],
  checklist: (id) => ['checklist_state', { target_checklist: id }],
  ttt_game: (id) => ['ttt_game_state', { target_game: id }],
};

test.each(Object.keys(kinds) as Kind[])(
  'a %s is for the people of its chat, and ends with its message',
  async (kind) => {
    const chat = await openChat(amal, omar);
    const client_message = randomUUID();
    const begin = (who: Person) =>
      start(who, kind, { target_conversation: chat, client_message });
    const made = await done<string | Poll>(begin(amal));
    expect(await done(begin(amal))).toEqual(made);
    const id = typeof made === 'string' ? made : made.id;
    const poll = typeof made === 'string' ? undefined : made;
    const change = (who: Person) => call(who, ...changes[kind](id, poll));
    const read = async (who: Person) =>
      (await call(who, ...reads[kind](id))).data as unknown;

    expect(await refused(begin(stranger))).toBe('You are not in this chat.');
    expect(await change(stranger)).toMatchObject({ error: null, data: null });
    expect(await read(stranger)).toBeNull();

    const block = { blocker_id: omar.id, blocked_id: amal.id };
    await done(omar.client.from('blocked_users').insert(block));
    expect(await refused(change(amal))).toBe('42501');
    expect(
      await refused(start(amal, kind, { target_conversation: chat })),
    ).toBe('42501');
    expect(await read(amal)).not.toBeNull();
    await done(omar.client.from('blocked_users').delete().match(block));
    expect(await done(change(amal))).toEqual(await read(amal));

    const message_type = kind === 'ttt_game' ? 'game' : kind;
    const shown = await done(
      write(amal, chat, { client_message_id: client_message, message_type }),
    );
    const deletion = { content: null, deleted_at: new Date().toISOString() };
    await done(
      amal.client.from('messages').update(deletion).eq('id', shown.id),
    );
    expect(await read(omar)).toBeNull();
  },
);

const texts = (count: number, length = 1) =>
  Array.from({ length: count }, () => 'x'.repeat(length));

test.each<[string, Kind, object, string]>([
  ['one option', 'poll', { labels: ['Sea'] }, 'A poll has 2 to 20 options.'],
  ['21 options', 'poll', { labels: texts(21) }, 'A poll has 2 to 20 options.'],
  ['a long option', 'poll', { labels: texts(2, 121) }, '23514'],
  ['an empty option', 'poll', { labels: ['Sea', ' '] }, '23514'],
  ['a missing option', 'poll', { labels: ['Sea', null] }, '23502'],
  ['no end of time', 'event', { event_start: 'infinity' }, '23514'],
  ['an end before it', 'event', { event_end: '2027-10-05T18:30Z' }, '23514'],
  ['a book', 'event', { event_description: 'x'.repeat(2001) }, '23514'],
  [
    '501 items',
    'checklist',
    { labels: texts(501) },
    'A list has at most 500 items.',
  ],
])('nobody starts something with %s', async (_, kind, values, refusal) => {
  expect(await refused(start(amal, kind, values))).toBe(refusal);
});

test('who is out of a chat counts as before, and changes nothing more', async () => {
  const rule = (values: object) =>
    done(call(amal, 'update_group', { group_id: group, ...values }));
  const { id, options } = await done<Poll>(start(amal, 'poll'));
  const vote = (who: Person, option: number) =>
    done(
      call(who, 'vote_in_poll', {
        target_poll: id,
        target_option: options[option]?.id,
      }),
    );

  await rule({ new_admins_only_send: true });
  expect(await refused(start(lina, 'poll'))).toBe('42501');
  await vote(lina, 0);
  await done(call(lina, 'leave_conversation', { target_conversation: group }));
  expect(await vote(lina, 1)).toBeNull();
  expect(await vote(amal, 2)).toMatchObject({
    options: [{ votes: 1 }, { votes: 0 }, { votes: 1 }],
  });
});

test('what nobody sees any more goes', async () => {
  const begin = async (age: string) => {
    const client_message = randomUUID();
    const id = await done<string>(start(amal, 'ttt_game', { client_message }));
    await database.run(sql`
      update private.chat_items set created_at = now() - ${age}::interval
      where id = ${id}`);
    const show = () =>
      done(
        write(amal, group, {
          client_message_id: client_message,
          message_type: 'game',
        }),
      );
    return { id, show };
  };
  const [shown, expired] = [await begin('31 days'), await begin('0')];
  await shown.show();
  const { id } = await expired.show();
  await database.run(sql`
    update public.messages set expires_at = now() where id = ${id}`);
  const [late, lost] = [await begin('29 days'), await begin('31 days')];

  await runJob('delete expired messages', url);
  await runJob('clear unshown items', url);
  const games = [shown, late, expired, lost].map(({ id }) => id);
  const left = await database.run<{ id: string }>(sql`
    select id from private.chat_items
    where id in (select jsonb_array_elements_text(${games})::uuid)`);
  expect(left.map(({ id }) => id).sort()).toEqual([shown.id, late.id].sort());
});
