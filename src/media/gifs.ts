import { backendAddress } from '../platform/backendAddress';
import { LOCAL_KEY } from '../platform/backendAddress.types';
import { supabase } from '../services/supabase';

export type GifResult = {
  id: string;
  /** What is sent and shown in the chat. */
  url: string;
  /** Smaller, for where many stand side by side. */
  previewUrl: string;
  width: number;
  height: number;
  /** Often empty. */
  title: string;
};

export type GifPage = {
  results: GifResult[];
  /** Null on the last one. */
  nextOffset: number | null;
};

/** What a message holds of a GIF: its file stays with the provider. */
export type GifPayload = {
  provider: 'giphy';
  id: string;
  url: string;
  width: number;
  height: number;
  title?: string;
};

const LONGEST_TITLE = 120;
/** Of one whose own size isn't told. */
const UNKNOWN_SIDE = 200;

/** Anybody can write an address into a message; only these are ever asked. */
const MEDIA_ADDRESS = /^https:\/\/(i|media\d*)\.giphy\.com\/\S*$/i;

/** The server has no GIFs to offer. */
export class GifSearchUnavailableError extends Error {
  override name = 'GifSearchUnavailableError';
  constructor() {
    super('GIFs and stickers are not available yet.');
  }
}

/** Of what was found: it is here already when the GIF itself is still to come. */
const previews = new Map<string, string>();
export const gifPreview = (url: string): string | undefined =>
  previews.get(url);

/** An empty query finds what many send these days. */
export async function searchGifs(query: string, offset = 0): Promise<GifPage> {
  const { data, error } = await supabase.functions.invoke<Partial<GifPage>>(
    'gif-search',
    { body: { kind: 'gif', query: query.trim(), offset } },
  );
  if (error) {
    const { context } = error as { context?: { status?: number } };
    if (context?.status === 503) throw new GifSearchUnavailableError();
    throw error;
  }
  const { nextOffset } = data ?? {};
  const results = Array.isArray(data?.results) ? data.results : [];
  for (const { url, previewUrl } of results) previews.set(url, previewUrl);
  return {
    results,
    nextOffset: typeof nextOffset === 'number' ? nextOffset : null,
  };
}

export const buildGifPayload = ({
  id,
  url,
  width,
  height,
  title,
}: GifResult): string =>
  JSON.stringify({
    provider: 'giphy',
    id,
    url,
    width,
    height,
    title: title.slice(0, LONGEST_TITLE),
  } satisfies GifPayload);

const sideOf = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0
    ? value
    : UNKNOWN_SIDE;

/** Null for what is no GIF, or one that may not be loaded. */
export function parseGifPayload(content: string | null): GifPayload | null {
  let read: unknown;
  try {
    read = JSON.parse(content ?? '');
  } catch {
    return null;
  }
  if (typeof read !== 'object' || read === null) return null;
  const { provider, id, url, width, height, title } = read as Partial<
    Record<keyof GifPayload, unknown>
  >;
  if (provider !== 'giphy' || typeof id !== 'string') return null;
  if (typeof url !== 'string' || !MEDIA_ADDRESS.test(url)) return null;
  return {
    provider,
    id,
    url,
    width: sideOf(width),
    height: sideOf(height),
    ...(typeof title === 'string' && { title }),
  };
}

const LOCAL_FOLDER = 'https://media.giphy.com/wendral/';

/**
 * Where a GIF is loaded from. The local server answers for those that it has made
 * itself; no other server takes its key.
 */
export const gifAddress = (url: string): string =>
  backendAddress.key === LOCAL_KEY
    ? url.replace(LOCAL_FOLDER, `${backendAddress.url}/gifs/`)
    : url;
