import { expect, test } from 'vitest';

import { findAnswers, HELP_ANSWERS } from './helpAnswers';

const questions = (text: string) =>
  findAnswers(text).map(({ question }) => question);
const all = HELP_ANSWERS.map(({ question }) => question);

test('help is found by any piece of a question, its answer or its topic', () => {
  expect(new Set(all).size).toBe(all.length);
  const waiting = 'Why does it say “Waiting for this message”?';
  const cases: [text: string, found: string[]][] = [
    ['', all],
    ['  ', all],
    [' THE KEY that ', [waiting]],
    ['message”? the message has', [waiting]],
    ['security', all.slice(10, 13)],
    ['key waiting', []],
  ];
  for (const [text, found] of cases)
    expect(questions(text), text).toEqual(found);
});
