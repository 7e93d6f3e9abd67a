import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';
import { buildGifPayload, parseGifPayload } from './gifs';

const gif = {
  id: 'cat',
  url: 'https://media2.giphy.com/media/cat/giphy.gif',
  previewUrl: 'https://media2.giphy.com/media/cat/100w.gif',
  width: 480,
  height: 270,
  title: 'Cat',
};

const parse = (changes: object) =>
  parseGifPayload(
    JSON.stringify({ ...JSON.parse(buildGifPayload(gif)), ...changes }),
  );

test('a GIF comes out of a message as it went in', () => {
  const { previewUrl: _, ...sent } = gif;
  expect(parse({})).toEqual({ provider: 'giphy', ...sent });
  const long = buildGifPayload({ ...gif, title: 'a'.repeat(200) });
  expect(parseGifPayload(long)?.title).toHaveLength(120);
  expect(parse({ width: 0, height: -3, title: 7 })).toEqual({
    provider: 'giphy',
    id: 'cat',
    url: gif.url,
    width: 200,
    height: 200,
  });
});

test.each([
  ['https://i.giphy.com/a.gif', true],
  ['https://media.giphy.com/a.gif', true],
  ['http://media.giphy.com/a.gif', false],
  ['https://giphy.com/a.gif', false],
  ['https://www.giphy.com/a.gif', false],
  ['https://a.media.giphy.com/a.gif', false],
  ['https://media.giphy.com.example.com/a.gif', false],
  ['https://mediagiphy.com/a.gif', false],
  ['https://media.giphy.com@example.com/a.gif', false],
  ['https://media.giphy.com:pass@example.com/a.gif', false],
  ['/media.giphy.com/a.gif', false],
])('%s is loaded: %s', (url, isLoaded) => {
  expect(parse({ url }) !== null).toBe(isLoaded);
});

test('what is no GIF is none', () => {
  for (const content of [null, '', 'Hello', 'null', '[]', '"giphy"'])
    expect(parseGifPayload(content)).toBeNull();
  expect(parse({ provider: 'other' })).toBeNull();
  expect(parse({ id: 7 })).toBeNull();
});

test('a search says why it found nothing', async () => {
  const phone = newPhone('amal');
  const app = await phone.start(() => import('./gifs'));
  const answer = (status: number, page: object) =>
    phone.setFate(() => Response.json(page, { status }));
  answer(503, {});
  await expect(app.searchGifs('cat')).rejects.toThrow('not available yet');
  answer(500, {});
  await expect(app.searchGifs('cat')).rejects.not.toThrow('not available yet');
  answer(200, { nextOffset: 'later' });
  expect(await app.searchGifs('cat')).toEqual({
    results: [],
    nextOffset: null,
  });
});
