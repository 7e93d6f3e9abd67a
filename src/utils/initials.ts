/** Of the first and the last word, or the first two letters of the only one. */
export function initialsOf(name: string | null | undefined): string {
  const words = (name ?? '').trim().split(/\s+/);
  const first = words[0] ?? '';
  const last = words.at(-1) ?? '';
  const letters =
    words.length > 1
      ? [firstLetters(first, 1), firstLetters(last, 1)]
      : [firstLetters(first, 2)];
  return letters.join('').toUpperCase() || '?';
}

// By whole characters: half of an emoji is no letter.
const firstLetters = (word: string, count: number) =>
  [...word].slice(0, count).join('');
