import { getLanguage } from './index';

type Named<Item> = { item: Item; lead: number; group: number; key: string };

type SortOptions<Item> = {
  /** Arabic names before Latin ones; by default as the application's language is. */
  arabicFirst?: boolean;
  /** An order that stands above the names: lower numbers come first. */
  first?: (item: Item) => number;
};

/** By code units, without a language's rules: the same on every phone. */
export function compareText(a: string, b: string): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** Folds accents and vowel signs away, so that Zoë stands with Zoe. */
export function nameSortKey(name: string): string {
  const trimmed = name.trim();
  if (/^[ -~]*$/.test(trimmed)) return trimmed.toLowerCase();
  return trimmed
    .normalize('NFD')
    .replace(/[\u0300-\u036f\u0640\u064b-\u065f\u0670]/g, '')
    .toLowerCase();
}

const SYMBOLS = 0;
const OTHER_SCRIPTS = 3;

function scriptGroup(key: string, arabicFirst: boolean): number {
  if (/^[a-z\u00c0-\u024f]/.test(key)) return arabicFirst ? 2 : 1;
  if (/^[\u0600-\u06ff\u0750-\u077f\ufb50-\ufdff\ufe70-\ufeff]/.test(key))
    return arabicFirst ? 1 : 2;
  // Without the flag u, a surrogate stands for itself: emoji count as symbols.
  if (/^(?:$|[\u0000-\u007f\u2000-\u2bff\ud800-\udfff])/.test(key))
    return SYMBOLS;
  return OTHER_SCRIPTS;
}

/** The one order of people's names in every list. */
export function sortByName<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string,
  { arabicFirst = getLanguage() === 'ar', first }: SortOptions<Item> = {},
): Item[] {
  const named = items.map((item): Named<Item> => {
    const key = nameSortKey(nameOf(item));
    const group = scriptGroup(key, arabicFirst);
    return { item, lead: first?.(item) ?? 0, group, key };
  });
  named.sort(
    (a, b) => a.lead - b.lead || a.group - b.group || compareText(a.key, b.key),
  );
  return named.map(({ item }) => item);
}
