import { backendAddress } from '../platform/backendAddress';
import { LOCAL_KEY } from '../platform/backendAddress.types';
import { transport } from '../platform/transport';
import { videoLink } from './watchInvite';

/** The local server has something to show for every id. */
const local =
  backendAddress.key === LOCAL_KEY ? `${backendAddress.url}/videos` : undefined;

/** Settings of the build. */
const SITE =
  process.env.EXPO_PUBLIC_VIDEO_SITE ?? local ?? 'https://www.youtube.com';
const STILLS =
  process.env.EXPO_PUBLIC_VIDEO_STILLS ?? local ?? 'https://i.ytimg.com';

export const stillAddress = (videoId: string): string =>
  `${STILLS}/vi/${videoId}/mqdefault.jpg`;

/** `embedder`: whose page it stands in, and who may steer it. */
export function playerAddress(
  videoId: string,
  { language, embedder }: { language: string; embedder: string },
): string {
  const settings = new URLSearchParams({
    enablejsapi: '1',
    origin: embedder,
    playsinline: '1',
    rel: '0',
    hl: language,
  });
  return `${SITE}/embed/${videoId}?${settings.toString()}`;
}

const titles = new Map<string, string>();
export const knownTitle = (videoId: string): string | null =>
  titles.get(videoId) ?? null;

const LONGEST_TITLE = 200;

/** Null where nobody knows it. Never fails. */
export async function fetchYoutubeTitle(
  videoId: string,
): Promise<string | null> {
  const known = knownTitle(videoId);
  if (known) return known;
  try {
    const answer = await transport.fetch(
      `${SITE}/oembed?format=json&url=${videoLink(videoId)}`,
    );
    const { title } = (answer.ok ? await answer.json() : {}) as {
      title?: unknown;
    };
    if (typeof title !== 'string' || !title) return null;
    titles.set(videoId, title.slice(0, LONGEST_TITLE));
    return knownTitle(videoId);
  } catch {
    return null;
  }
}
