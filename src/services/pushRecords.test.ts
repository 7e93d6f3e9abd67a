/*
 * Checks how the helpers of pushRecords dig a message, a recipient and an identity out of pushes
 * in several shapes. The tests call them directly with plain objects. One sample message serves
 * throughout, as an object and as JSON text.
 */
import { expect, test } from 'vitest';

import {
  messageDataOf,
  pushIdentity,
  pushRecordsOf,
  recipientOf,
  trayDataOf,
} from './pushRecords';

const message = { kind: 'message', conversationId: 'c', messageId: 'm' };
const json = JSON.stringify(message);

/**
 * Wraps the message in that many `data` objects: inside(6) puts it at depth 6, the last that is
 * visited, and inside(7) one below.
 */
const inside = (depth: number): object =>
  depth === 0 ? message : { data: inside(depth - 1) };

test.each([
  ['a raw push', { data: { body: json }, notification: null }, message],
  ['its other form', { data: { dataString: json } }, message],
  [
    'a response',
    { notification: { request: { content: { data: message } } } },
    message,
  ],
  ['the deepest place', inside(6), message],
  ['a place below that', inside(7), null],
  ['broken JSON', { data: { body: '{', dataString: '' } }, null],
  ['a summary', { data: { ...message, messageId: undefined } }, null],
  ['nothing', undefined, null],
  // Else whoever writes it could make up a push.
  ['the text of a message', { request: { content: { body: json } } }, null],
  ['a shown text in a raw push', { notification: { body: json } }, null],
])('finds the message in %s', (_, push, expected) => {
  expect(messageDataOf(push)).toEqual(expected);
});

test('the outer record comes first, and an empty recipient counts as none', () => {
  const push = {
    recipientId: '',
    data: { recipientId: 'inner', kind: 'call' },
    kind: 'message',
  };
  expect(recipientOf(push)).toBe('inner');
  // An outer record is noted before its inner ones, so the empty outer recipient is passed over
  // while the outer kind still leads.
  expect(pushRecordsOf(push).map(({ kind }) => kind)).toEqual([
    'message',
    'call',
  ]);
});

test('a notification in the tray tells what it is for', () => {
  const shown = (content: object) => ({ request: { content: { ...content } } });
  expect(trayDataOf(shown({ data: {}, dataString: json }))).toEqual(message);
  // The record in `body` is spread last, so its kind replaces 'call'.
  expect(
    trayDataOf(shown({ data: { kind: 'call', body: json } })),
  ).toMatchObject(message);
  expect(trayDataOf(shown({ body: json }))).toEqual({});
  // A message id wins over a room, and a room over a chat; without a kind the prefix is 'push'.
  expect(
    [
      { ...message, roomId: 'r' },
      { roomId: 'r', conversationId: 'c' },
      { conversationId: 'c' },
      { kind: 'login_alert' },
    ].map(pushIdentity),
  ).toEqual(['message:m', 'room:r', 'push:c', null]);
});
