import { expect, test } from 'vitest';

import { labelOf, notificationLine } from './notificationLine';

const long = (letters: number) => 'a'.repeat(letters);

test.each([
  ['text', ' Hello ', 'Hello'],
  ['text', ' ', null],
  ['text', '#hotel Meet at *platform 4*, not 6', 'Meet at platform 4, not 6'],
  ['text', long(240), long(240)],
  ['text', long(241), `${long(239)}…`],
  ['text', `${long(238)}😀a`, `${long(238)}…`],
  ['text', 'رقمي 0599123456', 'رقمي \u20660599123456\u2069'],
  ['image', 'The harbour', '📷 The harbour'],
  ['image', '#hotel', '📷 Photo'],
  ['video', ' ', '🎥 Video'],
  ['document', null, '📄 Document'],
  ['location', '{"latitude":1}', '📍 Location'],
  ['voice', null, '🎤 Voice message'],
  ['view_once_image', null, null],
  ['poll', '{"question":"Where?"}', null],
] as const)('%s with %j', (messageType, content, line) => {
  expect(notificationLine({ messageType, content })).toBe(line);
});

test('a label names the kind of message that the sender lets others know', () => {
  expect(labelOf({ messageType: 'view_once_image' })).toBe(
    '📷 View once photo',
  );
  expect(labelOf({ messageType: 'poll' })).toBe('Poll');
  for (const messageType of ['text', 'system', 'toString', undefined])
    expect(labelOf({ messageType })).toBe('New message');
});
