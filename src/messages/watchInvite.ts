/** The same in every language: it is how phones know an invitation. */
export const WATCH_INVITE_PREFIX = '🎬 Watch together: ';

const VIDEO_ID = /^[\w-]{11}$/;
export const isVideoId = (text: unknown): text is string =>
  typeof text === 'string' && VIDEO_ID.test(text);

/** The video of an id, or of a link to it, that somebody has typed or pasted. */
export function parseYoutubeId(text: string): string | null {
  const trimmed = text.trim();
  return isVideoId(trimmed) ? trimmed : null;
}

/** The video to which a message invites. */
export const parseInvite = (text: string | null | undefined): string | null =>
  text?.startsWith(WATCH_INVITE_PREFIX)
    ? parseYoutubeId(text.slice(WATCH_INVITE_PREFIX.length))
    : null;
