/** The same in every language: it is how phones know an invitation. */
export const WATCH_INVITE_PREFIX = '🎬 Watch together: ';

const VIDEO_ID = /^[\w-]{11}$/;
export const isVideoId = (text: unknown): text is string =>
  typeof text === 'string' && VIDEO_ID.test(text);

/** The page of a video, on any of the service's own domains, or its short address. */
const LINK =
  /(?<![\w-])(?:youtube\.com\/(?:watch\?(?:[^\s#]{0,500}&)?v=|(?:shorts|live|embed)\/)|youtu\.be\/)([\w-]{11})/i;

/** The video of an id, or of a link to it, that somebody has typed or pasted. */
export function parseYoutubeId(text: string): string | null {
  const trimmed = text.trim();
  return isVideoId(trimmed) ? trimmed : (LINK.exec(trimmed)?.[1] ?? null);
}

export const videoLink = (videoId: string): string =>
  `https://youtu.be/${videoId}`;

export const inviteText = (videoId: string): string =>
  WATCH_INVITE_PREFIX + videoLink(videoId);

/** The video to which a message invites. */
export const parseInvite = (text: string | null | undefined): string | null =>
  text?.startsWith(WATCH_INVITE_PREFIX)
    ? parseYoutubeId(text.slice(WATCH_INVITE_PREFIX.length))
    : null;
