/** Arabic letters would join to a word that nobody meant. */
const APART = '\u200c';

/** Of the first and the last word, or the first two letters of the only one. */
export function initialsOf(name: string | null | undefined): string {
  const [first = '', ...others] = (name ?? '')
    .split(/\s+/)
    .map(withoutSigns)
    .filter((word) => word !== '');
  const last = others.at(-1);
  const letters = last
    ? [...lettersOf(first, 1), ...lettersOf(last, 1)]
    : lettersOf(first, 2);
  const between = /\p{Script=Arabic}/u.test(first) ? APART : '';
  return letters.join(between).toUpperCase() || '?';
}

/** "(work)" stands under W. */
const withoutSigns = (word: string) => word.replace(/^[\p{P}+]+/u, '');

// By whole characters: half of an emoji is no letter, and without the mark behind
// it some lose their colours.
const lettersOf = (word: string, count: number) =>
  (word.match(/.\uFE0F?/gu) ?? []).slice(0, count);
