import { expect, test } from 'vitest';

import { textMessage } from '../../../../test/textMessage';
import type { Message } from '../../../database/records';
import { buildGifPayload } from '../../../media/gifs';
import { rowsToFill } from './rowsToFill';

const gif = buildGifPayload({
  id: 'cat',
  url: `https://media.giphy.com/${'a'.repeat(200)}.gif`,
  previewUrl: '',
  width: 480,
  height: 270,
  title: 'b'.repeat(120),
});

test.each<[what: string, Message, height: number]>([
  ['GIFs', textMessage(gif, { messageType: 'gif' }), 124],
  ['stickers', textMessage(null, { messageType: 'sticker' }), 140],
  [
    'polls',
    textMessage('{"options":["Tea","Coffee"]}', { messageType: 'poll' }),
    169,
  ],
  [
    'maps',
    textMessage('{"lat":1,"lng":1,"label":"Sea"}', { messageType: 'location' }),
    180,
  ],
  [
    'deleted photos',
    textMessage(null, {
      messageType: 'image',
      deletedAt: '2026-05-03T11:00:00.000Z',
    }),
    41,
  ],
])('a chat of %s opens without a gap at its top', (_, message, height) => {
  const chat = {
    messages: Array(40).fill(message),
    attachments: new Map(),
    tasks: new Map(),
  };
  const rows = rowsToFill(chat, { width: 360, height: 740 });
  expect(rows).toBe(Math.ceil(630 / height));
});

test('messages that were drawn before count as high as they were', () => {
  const message = textMessage('Hello');
  const chat = {
    messages: Array(40).fill(message),
    attachments: new Map(),
    tasks: new Map(),
  };
  const drawn = new Map([[message.clientMessageId, 90]]);
  expect(rowsToFill(chat, { width: 360, height: 740, drawn })).toBe(7);
});
