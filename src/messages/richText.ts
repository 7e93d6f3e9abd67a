import { splitLinks } from './links';

export type Mark = 'bold' | 'italic' | 'strike' | 'code';

export type RichTextSegment =
  | { kind: 'link'; text: string; url: string }
  | { kind: 'mention'; text: string; username: string }
  | { kind: 'text'; text: string; mark?: Mark };

const MARKS: Record<string, Mark> = {
  '*': 'bold',
  _: 'italic',
  '~': 'strike',
  '`': 'code',
};

/** Reads links, marks and mentions out of the plain text of a message. */
export function parseRichText(text: string): RichTextSegment[] {
  return splitLinks(text).flatMap((piece): RichTextSegment[] =>
    piece.url === undefined
      ? formatSegments(piece.text)
      : [{ kind: 'link', text: piece.text, url: piece.url }],
  );
}

export const mentionedUsernames = (text: string): string[] => [
  ...new Set(
    parseRichText(text).flatMap((segment) =>
      segment.kind === 'mention' ? [segment.username] : [],
    ),
  ),
];

const isOutside = (character: string): boolean =>
  !/[A-Za-z0-9_*~`]/.test(character);

function formatSegments(text: string): RichTextSegment[] {
  const segments: RichTextSegment[] = [];
  const findEnd = spanEnds(text);
  let plainFrom = 0;
  let at = 0;
  while (at < text.length) {
    const mark = MARKS[text.charAt(at)];
    const end =
      mark && isOutside(text.charAt(at - 1)) ? findEnd(at) : undefined;
    if (!mark || end === undefined) {
      at += 1;
      continue;
    }
    const body = text.slice(at + 1, end);
    segments.push(...mentionSegments(text.slice(plainFrom, at)));
    segments.push(
      ...(mark === 'code'
        ? [{ kind: 'text', text: body, mark } as const]
        : mentionSegments(body, mark)),
    );
    at = end + 1;
    plainFrom = at;
  }
  segments.push(...mentionSegments(text.slice(plainFrom)));
  return segments;
}

/**
 * Finds the sign that closes the span opened at a place. A span of one
 * character counts only when no longer one closes on the line.
 */
function spanEnds(text: string) {
  const closes = (at: number) =>
    /\S/.test(text.charAt(at - 1)) && isOutside(text.charAt(at + 1));
  /** Up to where each sign is known to close nothing: keeps long texts quick. */
  const barren: Record<string, number> = {};

  return (open: number): number | undefined => {
    const sign = text.charAt(open);
    if (!/\S/.test(text.charAt(open + 1))) return undefined;
    if (open >= (barren[sign] ?? 0)) {
      let at = open + 1;
      for (; at < text.length && text[at] !== '\n'; at += 1)
        if (at > open + 2 && text[at] === sign && closes(at)) return at;
      barren[sign] = at;
    }
    const short = open + 2;
    return text[short] === sign && closes(short) ? short : undefined;
  };
}

const MENTION =
  /(?<![A-Za-z0-9_@.])@([A-Za-z0-9_][A-Za-z0-9._]{1,25}[A-Za-z0-9_])/g;

function mentionSegments(text: string, mark?: Mark): RichTextSegment[] {
  const segments: RichTextSegment[] = [];
  const addText = (from: number, to?: number) => {
    const plain = text.slice(from, to);
    if (plain)
      segments.push({ kind: 'text', text: plain, ...(mark && { mark }) });
  };
  let plainFrom = 0;
  for (const match of text.matchAll(MENTION)) {
    addText(plainFrom, match.index);
    const [mention, name = ''] = match;
    segments.push({
      kind: 'mention',
      text: mention,
      username: name.toLowerCase(),
    });
    plainFrom = match.index + mention.length;
  }
  addText(plainFrom);
  return segments;
}
