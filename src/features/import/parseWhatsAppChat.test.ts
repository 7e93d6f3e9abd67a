import { expect, test } from 'vitest';

import { parseWhatsAppChat } from './parseWhatsAppChat';

const local = (...parts: [number, number, number, number, number, number?]) =>
  new Date(...parts).getTime();

const NOW = local(2024, 5, 1, 12, 0);

const parse = (text: string, now = NOW) => parseWhatsAppChat([text], now);

const timesOf = async (text: string, now?: number) =>
  (await parse(text, now))!.messages.map(({ at }) => at);

test('reads the header of every country', async () => {
  const at = new Date(2024, 4, 25, 15, 7);
  const countries = Array.from({ length: 26 * 26 }, (_, index) =>
    String.fromCharCode(65 + Math.floor(index / 26), 65 + (index % 26)),
  );
  const misread: string[] = [];
  const seen = new Set<string>();
  for (const language of ['en', 'ar'])
    for (const country of countries) {
      const format = new Intl.DateTimeFormat(`${language}-${country}`, {
        calendar: 'gregory',
        dateStyle: 'short',
        timeStyle: 'short',
      });
      const head = format.format(at);
      if (seen.has(head)) continue;
      seen.add(head);
      for (const line of [`${head} - Amal: hi`, `\u200e[${head}] Amal: hi`]) {
        const chat = await parse(line);
        const [message] = chat?.messages ?? [];
        if (message?.at !== at.getTime() || message.text !== 'hi')
          misread.push(line);
      }
    }
  expect(misread).toEqual([]);
  expect(seen.size).toBeGreaterThan(10);
});

test.each([
  [
    'the clock of twelve hours',
    '1/15/24, 10:30:45 PM',
    [2024, 0, 15, 22, 30, 45],
  ],
  ['midnight', '15/1/24, 12:05 a.m.', [2024, 0, 15, 0, 5]],
  ['noon', '15/1/24, 12:05 PM', [2024, 0, 15, 12, 5]],
  ['the Arabic evening', '15/1/24، 1:05 م', [2024, 0, 15, 13, 5]],
  ['the years of Thailand', '15/1/67 13:05', [2024, 0, 15, 13, 5]],
  ['the year first', '2024-01-05 13.05', [2024, 0, 5, 13, 5]],
  ['numbers beyond their range', '14/14/2022, 25:61', [2023, 1, 15, 2, 1]],
  [
    'Arabic digits between direction marks',
    '\u200f١٥\u200f/١\u200f/٢٠٢٤\u060c\u202f٣:٠٥\u00a0م',
    [2024, 0, 15, 15, 5],
  ],
] as [string, string, Parameters<typeof local>][])(
  'reads %s',
  async (_, head, parts) => {
    expect(await timesOf(`${head} - Amal: hi`)).toEqual([local(...parts)]);
  },
);

test('puts the day first unless time would run astray', async () => {
  const chat = (...days: string[]) =>
    days.map((day) => `${day}, 10:00 - Amal: hi`).join('\n');
  const at = (month: number, day: number) => local(2024, month - 1, day, 10, 0);
  // Nothing tells them apart.
  expect(await timesOf(chat('2/3/24', '3/4/24'))).toEqual([at(3, 2), at(4, 3)]);
  // It would lie in the future.
  expect(await timesOf(chat('5/8/24', '5/9/24'))).toEqual([at(5, 8), at(5, 9)]);
  // It would run backwards.
  expect(await timesOf(chat('1/12/24', '2/1/24'))).toEqual([
    at(1, 12),
    at(2, 1),
  ]);
  // It does either way.
  expect(await timesOf(chat('3/4/24', '1/2/24'))).toEqual([
    at(4, 3),
    at(4, 3) + 1,
  ]);
});

test('keeps messages of one minute, and of a clock set back, in their order', async () => {
  const first = local(2024, 0, 15, 10, 30);
  const lines = ['10:30', '10:30', '10:29'].map(
    (clock) => `15/01/2024, ${clock} - Amal: hi`,
  );
  expect(await timesOf(lines.join('\n'))).toEqual([
    first,
    first + 1,
    first + 2,
  ]);
});

test('keeps words as they were written', async () => {
  const family = '👨\u200d👩\u200d👧';
  const persian = 'می\u200cخواهم ۱۴۰۳ ه\u200d';
  const called = 'call \u202a+44 7700\u202c';
  const text = [
    'Lost before the first message',
    `15/01/2024, 10:30 - ${family} Amal: \u200e${persian}`,
    '',
    `15/01/2024 ${persian}\u200f `,
    '',
    '15/01/2024, 10:31 - Messages are end-to-end encrypted.',
    `15/01/2024, 10:32 - \u200e${family}\u00a0Amal: ${called}`,
    '15/01/2024, 10:33 - Omar: a: b\u200e<This message was edited>',
    `15/01/2024, 10:34 - ${'x'.repeat(81)}: no name`,
    '2024-01-15 10:34:45 - ERROR: quoted',
    '[31/12/2023, 10:00] Layla: quoted',
    '15/01/2024, 10:35 - Omar created group "Trip: Rome"',
    '15/01/2024, 10:35 - Nobody',
    'here: either',
  ].join('\r\n');
  // Wherever it is cut.
  for (const size of [1, 7, 10_000]) {
    const pieces = text.match(new RegExp(`[^]{1,${size}}`, 'g'))!;
    const { authors, messages } = (await parseWhatsAppChat(pieces, NOW))!;
    expect(authors).toEqual([`${family} Amal`, 'Omar']);
    expect(messages.map(({ author, text: said }) => [author, said])).toEqual([
      [0, `${persian}\n\n15/01/2024 ${persian}`],
      [-1, 'Messages are end-to-end encrypted.'],
      [0, called],
      [1, 'a: b'],
      [
        -1,
        `${'x'.repeat(81)}: no name\n2024-01-15 10:34:45 - ERROR: quoted\n[31/12/2023, 10:00] Layla: quoted`,
      ],
      [-1, 'Omar created group "Trip: Rome"'],
      [-1, 'Nobody\nhere: either'],
    ]);
  }
});

test.each([
  ['IMG-20240115-WA0001.jpg (file attached)\nThe view', 'photo', 'The view'],
  ['\u200e<attached: 00000012-PHOTO-2024-01-15-10-30-00.jpg>', 'photo', ''],
  ['\u200eتقرير ۱.pdf (الملف مرفق)', 'document', ''],
  ['STK-20240115-WA0001.webp (file attached)', 'sticker', ''],
  ['PTT-20240115-WA0001.opus (file attached)', 'voice', ''],
  ['wave.gif (file attached)', 'photo', ''],
  ['<attached: 00000013-GIF-2024-01-15-10-30-00.mp4>', 'gif', ''],
  ['\u200eImage Omitted', 'photo', ''],
  ['<تم استبعاد الوسائط>', 'media', ''],
  ['', 'media', ''],
  ['<This message was edited>', undefined, ''],
  ['I wrote image omitted', undefined, 'I wrote image omitted'],
  ['<div>', undefined, '<div>'],
])('reads what %j stands for', async (said, media, text) => {
  const chat = await parse(`15/01/2024, 10:30 - Amal: ${said}`);
  expect(chat!.messages[0]).toMatchObject({ text });
  expect(chat!.messages[0]!.media).toBe(media);
  const named = /[^<\s:][^<:]*\.\w+(?=>| \()/.exec(said)?.[0];
  expect(chat!.messages[0]!.fileName).toBe(named?.replace(/^\u200e/, ''));
});

test('takes no words for a file', async () => {
  const said = 'See example.com (the new one)';
  const chat = await parse(
    `15/01/2024, 10:30 - Amal: ${said}\n15/01/2024, 10:31 - Amal: \u200ea.pdf (Datei angehängt)`,
  );
  expect(chat!.messages).toMatchObject([{ text: said }, { fileName: 'a.pdf' }]);
});

test('finds no chat in another text', async () => {
  expect(await parse('Dear Amal,\n15/01/2024 was a fine day.')).toBeNull();
});

// Each of these takes minutes for an expression or a loop that looks back.
test.each([
  ['blanks', `15/01/2024, 10:30 - Amal: a${' '.repeat(4e6)}b`],
  [
    'direction marks',
    `15/01/2024, 10:30 - Amal: a${'\u2066'.repeat(4e6)}b\u2069`,
  ],
  ['a line without an end', `15/01/2024, 10:30 - ${'a.bc ('.repeat(7e5)}`],
  ['line breaks', `15/01/2024, 10:30 - Amal: a${'\r'.repeat(2e6)}`],
])('is not held up by %s', async (_, text) => {
  const pieces = text.match(/[^]{1,65536}/g)!;
  expect((await parseWhatsAppChat(pieces, NOW))!.messages).toHaveLength(1);
});
