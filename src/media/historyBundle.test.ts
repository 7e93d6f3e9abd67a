import { expect, test } from 'vitest';

import {
  decodeHistoryBundle,
  encodeHistoryBundle,
  historyFileName,
  type HistoryBundle,
  importedDisplayText,
  isHistoryFile,
} from './historyBundle';

const bundle: HistoryBundle = {
  id: 'bundle',
  source: 'whatsapp',
  title: 'Amal',
  authors: ['Amal', 'Omar'],
  me: 1,
  importedBy: 'omar',
  importedAt: '2026-03-10T09:00:00.000Z',
  messages: [
    { author: -1, at: 1, text: '' },
    { author: 0, at: 2, text: '👨‍👩‍👧 می‌خواهم ١٢\n"x"' },
    { author: 1, at: 3, text: 'seen?', media: 'document', fileName: 'a.pdf' },
    { author: 1, at: 4, text: '', media: 'media' },
  ],
};

const decode = (changes: object, messages: unknown[] = []) =>
  decodeHistoryBundle(
    JSON.stringify({
      type: 'wendral-chat-history',
      v: 1,
      id: 'bundle',
      authors: ['Amal', 'Omar', 'Sara'],
      messages,
      ...changes,
    }),
  );

test('a history comes out of its file as it went in, however long', async () => {
  const messages = Array.from({ length: 2_001 }, (_, at) => ({
    author: 0,
    at,
    text: `${at}`,
  }));
  for (const written of [
    bundle,
    { ...bundle, messages: [] },
    { ...bundle, messages },
  ]) {
    const text = [...encodeHistoryBundle(written)].join('');
    expect(await decodeHistoryBundle(text)).toEqual(written);
  }
  expect([...encodeHistoryBundle(bundle)].join('')).toMatch(
    /^{"type":"wendral-chat-history","v":1,"id":"bundle","source":"whatsapp","title":"Amal","authors":\["Amal","Omar"\],"me":1,"importedBy":"omar","importedAt":"[^"]+","messages":\[\[-1,1,""\],/,
  );
});

test('what others made is read as far as it makes sense', async () => {
  for (const changes of [
    { type: 'other' },
    { v: 2 },
    { id: 5 },
    { authors: undefined },
    { messages: {} },
  ])
    expect(await decode(changes), JSON.stringify(changes)).toBeNull();
  for (const text of ['', 'null', '{"type":', '[]'])
    expect(await decodeHistoryBundle(text), text).toBeNull();

  expect(await decode({}, Array(1_000_000).fill([]))).toBeNull();

  const odd = await decode(
    { me: 5, title: null, importedBy: { toString: 1 } },
    [
      [3, 1, 'no such author'],
      [0, 'soon', 'no time'],
      [0, null, 'no time'],
      [0, 8.64e15 + 1, 'no date'],

      [0, 1],
      'no entry',
      [2, '7', null, 'audio', 'a.mp3'],
      [1, 8, 'a\0b\ud83dc'],
      [-1, 8, `${'x'.repeat(65_535)}😀`, 'photo', 5],
    ],
  );
  expect(odd).toMatchObject({ me: -1, title: 'WhatsApp chat', importedBy: '' });
  expect(odd?.messages).toEqual([
    { author: 2, at: 7, text: '' },
    { author: 1, at: 8, text: 'a\ufffdb\ufffdc' },
    { author: -1, at: 8, text: 'x'.repeat(65_535), media: 'photo' },
  ]);
});

test('its file is known by its name, and files that stayed behind by theirs', () => {
  expect(historyFileName('../a b-1')).toBe('wendral-chat-history-ab-1.json');
  expect(isHistoryFile(historyFileName('a'))).toBe(true);
  for (const name of [null, '', 'a.json', 'wendral-chat-history-a.JSON'])
    expect(isHistoryFile(name), String(name)).toBe(false);
  expect(bundle.messages.map(importedDisplayText)).toEqual([
    '',
    '👨‍👩‍👧 می‌خواهم ١٢\n"x"',
    '📄 a.pdf\nseen?',
    '📎 Media',
  ]);
});
