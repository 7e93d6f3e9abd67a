import { transport } from '../../../platform/transport';
import { isPublicPage } from './linkSafety';
import { parsePreview, type LinkPreview } from './parsePreview';

const TIME_LIMIT_MS = 6_000;
const MOST_CHARACTERS = 400_000;
const MOST_REDIRECTS = 5;

const HEADERS = {
  'User-Agent': 'Mozilla/5.0 (compatible; OVUWendralLinkPreview/1.0)',
  Accept: 'text/html,application/xhtml+xml',
};

/** Null stands for a page without a preview: it isn't asked again. */
const previews = new Map<string, LinkPreview | null>();
const running = new Map<string, Promise<LinkPreview | null>>();

/** Undefined until the address was read. */
export const cachedLinkPreview = (
  url: string,
): LinkPreview | null | undefined =>
  isPublicPage(url) ? previews.get(url) : null;

/** Reads each page once, however many messages show it. Never fails. */
export function getLinkPreview(url: string): Promise<LinkPreview | null> {
  const known = cachedLinkPreview(url);
  if (known !== undefined) return Promise.resolve(known);
  const request = running.get(url) ?? readPreview(url);
  running.set(url, request);
  return request;
}

async function readPreview(url: string): Promise<LinkPreview | null> {
  const preview = await fetchPreview(url).catch(() => null);
  previews.set(url, preview);
  running.delete(url);
  return preview;
}

async function fetchPreview(url: string): Promise<LinkPreview | null> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), TIME_LIMIT_MS);
  try {
    const page = await openPage(url, limit.signal);
    if (!page) return null;
    return parsePreview(await readStart(page.response), page.url);
  } finally {
    clearTimeout(timer);
    limit.abort(); // ends what is still arriving
  }
}

type Page = { url: string; response: Response };

/** Follows redirects itself: each step has to lead to a public page. */
async function openPage(
  start: string,
  signal: AbortSignal,
): Promise<Page | null> {
  let url = start;
  for (let step = 0; step <= MOST_REDIRECTS && isPublicPage(url); step += 1) {
    const response = await transport.fetch(url, {
      headers: HEADERS,
      credentials: 'omit',
      redirect: 'manual',
      signal,
    });
    const next = response.headers.get('location');
    if (response.status >= 300 && response.status < 400 && next) {
      url = new URL(next, url).href;
      continue;
    }
    const isPage = response.headers.get('content-type')?.includes('html');
    return response.ok && isPage ? { url, response } : null;
  }
  return null;
}

/** A page may be endless; what a preview needs stands at its start. */
async function readStart(response: Response): Promise<string> {
  const reader = response.body?.getReader();
  if (!reader) return (await response.text()).slice(0, MOST_CHARACTERS);
  const decoder = new TextDecoder();
  let text = '';
  while (text.length < MOST_CHARACTERS) {
    const { done, value } = await reader.read();
    if (done) break;
    text += decoder.decode(value, { stream: true });
  }
  return text.slice(0, MOST_CHARACTERS);
}
