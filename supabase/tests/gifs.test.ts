import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { afterAll, expect, inject, test } from 'vitest';

import { Functions } from '../../backend/functions';
import { newClient, type Person, signUp } from '../../test/people';

type Result = { id: string; url: string; title: string; width: number };

const find = async (
  { client }: Pick<Person, 'client'>,
  query = '',
): Promise<Result[] | number> => {
  const { data, error } = await client.functions.invoke('gif-search', {
    body: { kind: 'gif', query, offset: 0 },
  });
  return error ? (error.context as Response).status : data.results;
};

const titles = async (person: Person, query: string) =>
  ((await find(person, query)) as Result[]).map(({ title }) => title);

test('has some GIFs of its own where nobody has a key', async () => {
  const amal = await signUp('Amal');
  const all = (await find(amal)) as Result[];
  expect(all).toHaveLength(12);
  expect(await titles(amal, 'good  NIGHT')).toEqual(['Good night']);
  expect(await titles(amal, 'قهوة')).toEqual(['Coffee break']);
  expect(await titles(amal, 'xyz')).toEqual([]);
  expect(await find({ client: newClient() })).toBe(401);

  const file = all[0]?.url.split('/').at(-1);
  const picture = await fetch(`${inject('backendUrl')}/gifs/${file}`);
  const header = Buffer.from(await picture.arrayBuffer());
  expect(header.toString('latin1', 0, 6)).toBe('GIF89a');
  expect(header.readUInt16LE(6)).toBe(all[0]?.width);
});

/** What GIPHY is asked, and answers. */
let asked: URLSearchParams | undefined;
let page: unknown;
const provider = createServer((request, response) => {
  const url = new URL(request.url ?? '', 'http://giphy');
  asked = url.searchParams;
  asked.set('path', url.pathname);
  response.writeHead(page ? 200 : 429).end(JSON.stringify(page));
}).listen(0, '127.0.0.1');
afterAll(() => provider.close());

async function search(person: Person, body: object, key = 'our key') {
  const functions = new Functions(join(__dirname, '../functions'), {
    SUPABASE_URL: inject('backendUrl'),
    SUPABASE_SERVICE_ROLE_KEY: 'any',
    GIPHY_API_KEY: key,
    GIPHY_URL: `http://127.0.0.1:${(provider.address() as AddressInfo).port}`,
  });
  const { data } = await person.client.auth.getSession();
  const request = new Request('http://server/functions/v1/gif-search', {
    method: 'POST',
    headers: { authorization: `Bearer ${data.session?.access_token}` },
    body: JSON.stringify({ kind: 'gif', query: '', offset: 0, ...body }),
  });
  const answer = await functions.answer(request, new URL(request.url));
  return { status: answer.status, body: await answer.json() };
}

test('asks GIPHY, and passes on only what phones may show', async () => {
  const omar = await signUp('Omar');
  const picture = (url: string, width: unknown = '480') => ({
    url,
    width,
    height: '270',
  });
  const gif = (id: unknown, downsized: object) => ({
    id,
    title: ' Cat ',
    images: {
      downsized,
      fixed_width_downsampled: {
        ...picture('https://i.giphy.com/small.gif'),
        webp: 'https://i.giphy.com/small.webp',
      },
    },
  });
  const url = 'https://media3.giphy.com/a.gif';
  page = {
    data: [
      gif('good', picture(url)),
      gif(7, picture(url)),
      gif('flat', picture(url, '0')),
      gif('elsewhere', picture('https://media3.giphy.com.example.com/a.gif')),
      { id: 'empty' },
    ],
    pagination: { offset: 48, count: 5, total_count: 90 },
  };
  expect(await search(omar, { query: ' قطة ', offset: 48 })).toEqual({
    status: 200,
    body: {
      results: [
        {
          id: 'good',
          url,
          previewUrl: 'https://i.giphy.com/small.webp',
          width: 480,
          height: 270,
          title: 'Cat',
        },
      ],
      nextOffset: 53,
    },
  });
  expect(Object.fromEntries(asked ?? [])).toMatchObject({
    path: '/v1/gifs/search',
    api_key: 'our key',
    q: 'قطة',
    lang: 'ar',
    rating: 'g',
    offset: '48',
  });

  page = { data: [], pagination: { offset: 0, count: 0, total_count: 0 } };
  const trending = await search(omar, { kind: 'sticker' });
  expect(trending.body).toEqual({ results: [] });
  expect(asked?.get('path')).toBe('/v1/stickers/trending');
  expect(asked?.has('lang')).toBe(false);

  page = undefined;
  expect((await search(omar, {})).status).toBe(500);
  expect((await search(omar, { kind: 'poem' })).status).toBe(400);
  expect((await search(omar, {}, '')).status).toBe(503);
});
