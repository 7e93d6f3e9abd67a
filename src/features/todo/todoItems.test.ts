/*
 * Checks under which header an open task lands and which due time follows from putting it off or
 * choosing a day. Each case passes its own `now` and writes its times as local ones, because the
 * code under test counts in local days.
 */
import { expect, test } from 'vitest';

import type { Todo } from '../../database/records';
import { type Deferral, deferredTo, dueOn, openItems } from './todoItems';

const at = (local: string) => new Date(local);

/** As the phone keeps it. Made in the order of the ids. */
const due = (id: string, local: string | null): Todo => ({
  id,
  title: id,
  done: false,
  dueAt: local && at(local).toISOString(),
  createdAt: `2026-03-01T00:00:0${id.slice(-1)}.000Z`,
  updatedAt: '',
  completedAt: null,
  ownerId: 'me',
  assigneeId: 'me',
  conversationId: null,
  messageId: null,
  chatTitle: null,
});

test('open tasks stand below the day on which they are due', () => {
  // A Thursday; the clocks change in some countries on the Sunday after it.
  const now = at('2026-03-26T10:00');
  const items = openItems(
    [
      due('no day 2', null),
      due('no day 1', null),
      due('in a week', '2026-04-02T00:00'),
      due('on the sixth day', '2026-04-01T23:59'),
      due('the day after tomorrow', '2026-03-28T00:00'),
      due('tomorrow night', '2026-03-27T23:59'),
      due('at midnight', '2026-03-27T00:00'),
      due('this minute', '2026-03-26T10:00'),
      due('this morning', '2026-03-26T08:00'),
      due('last year', '2025-12-31T09:00'),
    ],
    now,
  );
  // A section ends just before its limit: at 10:00 a task due at 10:00 is not yet overdue, and
  // midnight of 2 April, seven days on, is already later. Undated tasks go by creation time.
  expect(items.map(({ key }) => key)).toEqual([
    ...['h:overdue', 'last year', 'this morning'],
    ...['h:today', 'this minute'],
    ...['h:tomorrow', 'at midnight', 'tomorrow night'],
    ...['h:week', 'the day after tomorrow', 'on the sixth day'],
    ...['h:later', 'in a week'],
    ...['h:someday', 'no day 1', 'no day 2'],
  ]);
});

// At 18:00 sharp the evening no longer lies ahead, so three hours are added to the full hour:
// 22:10 gives hour 25, which is 01:00 of the next day. On a Monday, (1 + 7 - 1) % 7 is 0 and
// becomes 7, never today.
test.each<[Deferral, string, string]>([
  ['evening', '2026-03-26T15:00', '2026-03-26T18:00'],
  ['evening', '2026-03-26T18:00', '2026-03-26T21:00'],
  ['evening', '2026-03-26T19:20', '2026-03-26T22:00'],
  ['evening', '2026-03-26T22:10', '2026-03-27T01:00'],
  ['tomorrow', '2026-12-31T23:30', '2027-01-01T09:00'],
  ['nextweek', '2026-03-29T12:00', '2026-03-30T09:00'],
  ['nextweek', '2026-03-30T07:00', '2026-04-06T09:00'],
  ['nextweek', '2026-03-31T12:00', '2026-04-06T09:00'],
])('put off to %s at %s, a task is due at %s', (choice, now, expected) => {
  expect(deferredTo(choice, at(now))).toEqual(at(expected));
});

// At 22:10 three more hours would leave the chosen day, so its last minute, 23:59, is the limit.
test.each([
  ['2026-03-28', '2026-03-26T15:00', '2026-03-28T09:00'],
  ['2026-03-26', '2026-03-26T08:59', '2026-03-26T09:00'],
  ['2026-03-26', '2026-03-26T09:00', '2026-03-26T18:00'],
  ['2026-03-26', '2026-03-26T19:20', '2026-03-26T22:00'],
  ['2026-03-26', '2026-03-26T22:10', '2026-03-26T23:59'],
])('a task for %s, chosen at %s, is due at %s', (day, now, expected) => {
  expect(dueOn(at(`${day}T12:00`), at(now))).toEqual(at(expected));
});
