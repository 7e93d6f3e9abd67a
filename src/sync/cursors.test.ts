import { expect, test } from 'vitest';

import { cursorsAfter } from './cursors';

test.each([
  ['the last answer', 'a1 b2 a3', false, 'a3 b2'],
  ['rows of the last time may go on in the next', 'a1 b2 a3', true, 'a1 b2'],
  ['a chat that has only such rows keeps its place', 'a1 b2 c2', true, 'a1'],
  ['unless there is nothing else', 'a2 b2', true, 'a2 b2'],
  ['nothing', '', false, ''],
])('cursors: %s', (_, rows, more, expected) => {
  const parse = (text: string) => text.split(' ').filter(Boolean);
  const messages = parse(rows).map(
    ([conversation_id = '', created_at = '']) => ({
      conversation_id,
      created_at,
    }),
  );
  const cursors = cursorsAfter(messages, more);
  const texts = cursors.map(
    (cursor) => cursor.conversationId + cursor.createdAt,
  );
  expect(texts.sort()).toEqual(parse(expected));
});
