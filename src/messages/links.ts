/** A stretch of text; `url` is there when the stretch is a link. */
type LinkPiece = { text: string; url?: string };

// A prefix glued to the end of a word starts no link.
const LINK =
  /(?<![A-Za-z0-9_])(?:https?:\/\/|www\.|ovuwendral:\/\/)[^\s<>"']+/gi;

/** Ends a sentence more often than an address, in either script. */
const TRAILING_PUNCTUATION = '.,;:!?)]}\'"،؛؟»”’…';

function trimTrailingPunctuation(link: string): string {
  let end = link.length;
  while (end > 0 && TRAILING_PUNCTUATION.includes(link.charAt(end - 1)))
    end -= 1;
  return link.slice(0, end);
}

const normalizeUrl = (link: string): string =>
  /^(?:https?|ovuwendral):\/\//i.test(link) ? link : `https://${link}`;

/** Cuts a message into links and the text around them; nothing is lost. */
export function splitLinks(text: string): LinkPiece[] {
  const pieces: LinkPiece[] = [];
  let plainFrom = 0;
  for (const match of text.matchAll(LINK)) {
    const link = trimTrailingPunctuation(match[0]);
    if (match.index > plainFrom)
      pieces.push({ text: text.slice(plainFrom, match.index) });
    pieces.push({ text: link, url: normalizeUrl(link) });
    plainFrom = match.index + link.length;
  }
  if (plainFrom < text.length) pieces.push({ text: text.slice(plainFrom) });
  return pieces;
}

/** The first address that has a page to show. */
export const firstUrl = (text: string | null): string | null =>
  splitLinks(text ?? '').find(({ url }) => url && /^https?:/i.test(url))?.url ??
  null;
