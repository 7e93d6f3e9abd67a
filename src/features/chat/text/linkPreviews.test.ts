import { beforeEach, expect, test } from 'vitest';

import { phone } from '../../../platform/phone.node';
import { cachedLinkPreview, getLinkPreview } from './linkPreviews';
import { parsePreview } from './parsePreview';

const PAGE = 'https://www.news.example/today/';

test.each([
  ['<title>\n Tom &amp;\n Jerry </title>', { title: 'Tom & Jerry' }],
  [
    '<TITLE>no</TITLE><META CONTENT="It&#x27;s &#128512; a &amp;lt; b" PROPERTY="og:title">',
    { title: "It's 😀 a < b" },
  ],
  [
    `<meta property="og:title" content="Don't > stop"><meta name='description' content='He said "go"'>`,
    { title: "Don't > stop", description: 'He said "go"' },
  ],
  [
    '<meta name=twitter:title content=Short><meta property="og:image" content="/p.png">',
    { title: 'Short', imageUrl: 'https://www.news.example/p.png' },
  ],
  [
    '<title>T</title><meta property="og:image" content="http://a.bc/p.png"><meta property="og:site_name" content="News">',
    { title: 'T', siteName: 'News' },
  ],
  [
    '<title>T</title><meta property="og:image" content="https://192.168.0.1/p.png">',
    { title: 'T' },
  ],
  ['<title></title><meta name="description" content="D">', null],
])('the preview of %s', (page, preview) => {
  expect(parsePreview(page, PAGE)).toEqual(
    preview && {
      url: PAGE,
      description: null,
      imageUrl: null,
      siteName: 'news.example',
      ...preview,
    },
  );
});

test('a hostile page is read as quickly as others', () => {
  const since = performance.now();
  for (const part of [
    '<title',
    '<title>a',
    '<meta a="',
    "<meta a=' ",
    '<meta  ',
  ])
    parsePreview(part.repeat(400_000 / part.length), PAGE);
  // Half a second; what looks ahead from every tag takes minutes.
  expect(performance.now() - since).toBeLessThan(10_000);
});

const html = (title: string) =>
  new Response(`<title>${title}</title>`, {
    headers: { 'content-type': 'text/html; charset=utf-8' },
  });
const redirect = (to: string) =>
  new Response(null, { status: 302, headers: { location: to } });

let asked: string[] = [];
const web: Record<string, () => Response> = {
  'https://short.example/a': () => redirect('//long.example/b'),
  'https://long.example/b': () => html('Long'),
  'https://trap.example/': () => redirect('http://192.168.1.1/reboot'),
  'https://loop.example/': () => redirect('/'),
  'https://gone.example/': () => new Response('', { status: 404 }),
  'https://data.example/': () => Response.json({ title: 'x' }),
  'https://endless.example/': () =>
    new Response(
      new ReadableStream({
        start: (body) =>
          body.enqueue(new TextEncoder().encode('<title>Big</title>')),
        pull: (body) => body.enqueue(new Uint8Array(50_000).fill(32)),
      }),
      { headers: { 'content-type': 'text/html' } },
    ),
};

beforeEach(() => {
  asked = [];
  phone.fetch = async (input) => {
    asked.push(String(input));
    const page = web[String(input)];
    if (!page) throw new TypeError('Network request failed');
    return page();
  };
});

test('a page is read once, from where its redirects end', async () => {
  const url = 'https://short.example/a';
  expect(cachedLinkPreview(url)).toBeUndefined();
  const [first, second] = await Promise.all([
    getLinkPreview(url),
    getLinkPreview(url),
  ]);
  expect(first).toMatchObject({ url: 'https://long.example/b', title: 'Long' });
  expect(second).toBe(first);
  expect(cachedLinkPreview(url)).toBe(first);
  expect(asked).toHaveLength(2);
  await expect(
    getLinkPreview('https://endless.example/'),
  ).resolves.toMatchObject({ title: 'Big' });
});

test.each([
  ['https://gone.example/', 1],
  ['https://data.example/', 1],
  ['https://nowhere.example/', 1],
  ['https://trap.example/', 1],
  ['https://loop.example/', 6],
  ['http://localhost/', 0],
  ['http://printer.local/', 0],
  ['http://[fe80::1]/', 0],
])('%s has no preview after %i requests', async (url, requests) => {
  await expect(getLinkPreview(url)).resolves.toBeNull();
  await expect(getLinkPreview(url)).resolves.toBeNull();
  expect(asked).toHaveLength(requests);
});
