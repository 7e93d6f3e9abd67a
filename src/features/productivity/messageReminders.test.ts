import { expect, test } from 'vitest';

import { textMessage } from '../../../test/textMessage';
import { reminderOptionsFor, reminderTime } from './messageReminders';

const at = (day: number, hour: number, minute = 0, ms = 0) =>
  new Date(2026, 4, day, hour, minute, 0, ms);

test.each([
  ['20m', at(3, 23, 50), at(4, 0, 10)],
  ['1h', at(3, 12), at(3, 13)],
  ['tonight', at(3, 19, 59, 999), at(3, 20)],
  ['tonight', at(3, 20), at(4, 20)],
  ['tomorrow', at(3, 0, 30), at(4, 9)],
  ['tomorrow', at(31, 23), new Date(2026, 5, 1, 9)],
] as const)('%s, chosen at %s, is %s', (choice, now, due) =>
  expect(reminderTime(choice, now)).toEqual(due),
);

test('nobody is reminded of a message that has disappeared by then', () => {
  const expiresAt = at(3, 18).toISOString();
  const options = reminderOptionsFor(
    textMessage('Hi', { expiresAt }),
    at(3, 17, 30),
  );
  expect(options.map(({ key }) => key)).toEqual(['20m']);
});
