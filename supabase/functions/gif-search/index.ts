import { requireCaller } from '../_shared/project.ts';
import { Refusal, serve } from '../_shared/serve.ts';

const PAGE = 24;
const PATIENCE_MS = 8_000;
/** The provider refuses longer ones, and what lies further back. */
const LONGEST_QUERY = 50;
const LAST_OFFSET = 4_999;

/** Phones load pictures from nowhere else. */
const MEDIA_ADDRESS = /^https:\/\/(i|media\d*)\.giphy\.com\//;

type Picture = {
  url?: unknown;
  /** The same in half the size. */
  webp?: unknown;
  width?: unknown;
  height?: unknown;
};
type Found = {
  id?: unknown;
  title?: unknown;
  images?: { downsized?: Picture; fixed_width_downsampled?: Picture };
};
type Page = {
  data?: Found[];
  pagination?: { offset?: number; count?: number; total_count?: number };
};

type Search = { kind: 'gif' | 'sticker'; query: string; offset: number };

async function readSearch(request: Request): Promise<Search> {
  const body = (await request.json()) as Partial<Search>;
  const { kind, query = '', offset = 0 } = body;
  const isKnown = kind === 'gif' || kind === 'sticker';
  if (!isKnown || typeof query !== 'string' || !Number.isSafeInteger(offset))
    throw new Refusal('This is no search.');
  return {
    kind,
    query: query.trim().slice(0, LONGEST_QUERY),
    offset: Math.min(Math.max(0, offset), LAST_OFFSET),
  };
}

async function askProvider(search: Search, key: string): Promise<Page> {
  const { kind, query, offset } = search;
  const provider = Deno.env.get('GIPHY_URL') ?? 'https://api.giphy.com';
  const what = query ? 'search' : 'trending';
  const url = new URL(`/v1/${kind}s/${what}`, provider);
  url.search = new URLSearchParams({
    api_key: key,
    limit: String(PAGE),
    offset: String(offset),
    // Children write here, too.
    rating: 'g',
    ...(query && { q: query }),
    ...(/\p{Script=Arabic}/u.test(query) && { lang: 'ar' }),
  }).toString();
  const patience = AbortSignal.timeout(PATIENCE_MS);
  // What went wrong names the address with the key, which no log may hold.
  const response = await fetch(url, { signal: patience }).catch(() => null);
  if (!response?.ok)
    throw new Error(`GIPHY answered ${response?.status ?? 'nothing'}`);
  return (await response.json()) as Page;
}

/** Nothing of what couldn't be shown or sent. */
function readFound({ id, title, images }: Found) {
  const { url, width, height } = images?.downsized ?? {};
  const preview = images?.fixed_width_downsampled;
  const previewUrl = preview?.webp || preview?.url || url;
  const size = { width: Number(width), height: Number(height) };
  const isWhole =
    typeof id === 'string' &&
    MEDIA_ADDRESS.test(String(url)) &&
    MEDIA_ADDRESS.test(String(previewUrl)) &&
    size.width > 0 &&
    size.height > 0;
  const text = typeof title === 'string' ? title.trim() : '';
  return isWhole ? [{ id, url, previewUrl, ...size, title: text }] : [];
}

serve(async (request) => {
  await requireCaller(request);
  const key = Deno.env.get('GIPHY_API_KEY');
  if (!key) throw new Refusal('GIFs are not switched on.', 503);
  const search = await readSearch(request);
  const { data = [], pagination = {} } = await askProvider(search, key);
  const { count = 0, total_count = 0 } = pagination;
  const next = search.offset + count;
  const hasMore = count > 0 && next < total_count && next <= LAST_OFFSET;
  return {
    results: data.flatMap(readFound),
    ...(hasMore && { nextOffset: next }),
  };
});
