/**
 * Emoji of our own have two forms. Stored and sent, one is a standard emoji and
 * an invisible sign that changes nothing where our font is missing. In text
 * fields it is a single private character, which only our font can draw.
 */
export type CustomEmoji = {
  sent: string;
  typed: string;
  /** The picker's category that lists it. */
  category: string;
  /** Lower case, for the search; the first in each script is read out. */
  names: readonly [string, ...string[]];
};

/** The font file's family name. */
export const CUSTOM_EMOJI_FONT = 'WendralEmoji';

const SENT_MARK = '\u{e0100}';

export const CUSTOM_EMOJI: readonly CustomEmoji[] = [
  {
    sent: `🥣${SENT_MARK}`,
    typed: '\ue000',
    category: 'food',
    names: ['kishk', 'keshek', 'soup bowl', 'كشك'],
  },
  {
    sent: `\u2694\ufe0f${SENT_MARK}`,
    typed: '\ue001',
    category: 'flags',
    names: [
      'oman',
      'oman emblem',
      'khanjar',
      'national emblem',
      'عمان',
      'شعار عمان',
      'خنجر',
    ],
  },
];

const byForm = new Map(
  CUSTOM_EMOJI.flatMap((entry) => [
    [entry.sent, entry] as const,
    [entry.typed, entry] as const,
  ]),
);
const SENT = new RegExp(CUSTOM_EMOJI.map(({ sent }) => sent).join('|'), 'g');
const TYPED = /[\ue000\ue001]/g;

export const customEmojiOf = (form: string): CustomEmoji | null =>
  byForm.get(form) ?? null;

/** For text fields. */
export const toTypedText = (text: string): string =>
  text.includes(SENT_MARK)
    ? text.replace(SENT, (sent) => byForm.get(sent)?.typed ?? sent)
    : text;

/** For everything that is stored or sent. */
export const toSentText = (text: string): string =>
  text.replace(TYPED, (typed) => byForm.get(typed)?.sent ?? typed);

export const hasTypedCustomEmoji = (text: string): boolean =>
  text.search(TYPED) >= 0;

/** Cuts a text at our emoji, to draw those in their own font. */
export function splitCustomEmoji(text: string): (string | CustomEmoji)[] {
  const typed = toTypedText(text);
  if (!hasTypedCustomEmoji(typed)) return [text];
  return typed
    .split(/([\ue000\ue001])/)
    .filter((piece) => piece !== '')
    .map((piece) => customEmojiOf(piece) ?? piece);
}

/** The sent forms of those whose names hold every word. */
export function searchCustomEmoji(query: string): string[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return [];
  return CUSTOM_EMOJI.filter(({ names }) =>
    words.every((word) => names.some((name) => name.includes(word))),
  ).map(({ sent }) => sent);
}
