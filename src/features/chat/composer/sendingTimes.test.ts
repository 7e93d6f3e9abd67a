import { expect, test } from 'vitest';

import { inAnHour, isTooSoon, quickPicks } from './sendingTimes';

const shown = (time: Date) => {
  const two = (number: number) => String(number).padStart(2, '0');
  return `${time.getDate()} ${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}`;
};
// The first of March 2027 is a Monday.
const march = (day: number, time: string) =>
  new Date(`2027-03-0${day}T${time}`);

test.each([
  ['10:57:20', '1 12:00:00'],
  ['10:55:30', '1 11:55:00'],
  ['23:10:00', '2 00:10:00'],
])('from %s, an hour later is %s', (now, later) => {
  expect(shown(inAnHour(march(1, now)))).toBe(later);
});

test.each([
  [1, '19:58:59', ['1 20:00:00', '2 09:00:00', '8 09:00:00']],
  [1, '19:59:00', ['2 09:00:00', '8 09:00:00']],
  [6, '12:00:00', ['6 20:00:00', '7 09:00:00', '8 09:00:00']],
  [7, '12:00:00', ['7 20:00:00', '8 09:00:00', '8 09:00:00']],
])('on March %i at %s one can pick %j', (day, time, picks) => {
  const [, ...others] = quickPicks(march(day, time));
  expect(others.map(({ at }) => shown(at))).toEqual(picks);
});

test('a text leaves in a minute at the soonest', () => {
  const time = march(1, '12:00:00');
  expect(isTooSoon(time, march(1, '11:59:00'))).toBe(false);
  expect(isTooSoon(time, march(1, '11:59:01'))).toBe(true);
});
