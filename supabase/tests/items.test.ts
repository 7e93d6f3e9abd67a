import { randomUUID } from 'node:crypto';

import { beforeAll, expect, test } from 'vitest';

import { sql } from '../../backend/sql';
import { ownServer } from '../../test/ownServer';
import {
  done,
  keepContact,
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
  await keepContact(omar, amal);
  await keepContact(lina, amal);
  group = await done<string>(
    amal.client.rpc('create_group_conversation', {
      group_title: 'Friends',
      member_ids: [omar.id, lina.id],
    }),
  );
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
