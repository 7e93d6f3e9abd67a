import { Platform } from 'react-native';

import { EMOJI_TABLE } from './emojiTable';

type EmojiCategory = {
  id: string;
  label: string;
  icon: string;
  emojis: readonly string[];
};

const LOOKS: Record<
  (typeof EMOJI_TABLE)[number]['slug'],
  { id: string; icon: string }
> = {
  smileys_emotion: { id: 'smileys', icon: '😀' },
  people_body: { id: 'people', icon: '👋' },
  animals_nature: { id: 'animals', icon: '🐻' },
  food_drink: { id: 'food', icon: '🍔' },
  travel_places: { id: 'travel', icon: '🚗' },
  activities: { id: 'activities', icon: '⚽' },
  objects: { id: 'objects', icon: '💡' },
  symbols: { id: 'symbols', icon: '❤️' },
  flags: { id: 'flags', icon: '🏳️' },
};

/** The newest emoji that each version of Android brought, by its API level. */
const DRAWN_SINCE: [apiLevel: number, emojiVersion: number][] = [
  [35, 15.1],
  [34, 15],
  [33, 14],
  [31, 13.1],
  [30, 13],
  [29, 12],
  [28, 11],
  [26, 5],
  [0, 4],
];

export const newestEmojiVersion = (apiLevel: number): number =>
  DRAWN_SINCE.find(([since]) => apiLevel >= since)?.[1] ?? 0;

const drawable =
  Platform.OS === 'android' ? newestEmojiVersion(Platform.Version) : Infinity;

/** An emoji of the table, or null when this phone would draw an empty box. */
function offered(entry: string): string | null {
  const [, emoji = entry, version] = /^(.+?)(\d+(?:\.\d)?)$/u.exec(entry) ?? [];
  return version && Number(version) > drawable ? null : emoji;
}

export const EMOJI_CATEGORIES: readonly EmojiCategory[] = EMOJI_TABLE.map(
  ({ slug, label, emojis }) => ({
    ...LOOKS[slug],
    label,
    emojis: emojis.split(' ').flatMap((entry) => offered(entry) ?? []),
  }),
);

type Entry = { emoji: string; name: string; text: string };
let index: Entry[] | undefined;

/** Made at the first search: most days go by without one. */
function searchIndex(): Entry[] {
  index ??= EMOJI_TABLE.flatMap(({ emojis, names }) => {
    const entries = emojis.split(' ');
    return names.split(';').flatMap((line, place): Entry[] => {
      const emoji = offered(entries[place] ?? '');
      const [name = '', otherWords = ''] = line.toLowerCase().split('|');
      const words = name
        .normalize('NFD')
        .replace(/[\u0300-\u036f]/g, '')
        .replace(/[^a-z0-9]+/g, ' ');
      return emoji
        ? [{ emoji, name, text: `${name} ${words} ${otherWords}` }]
        : [];
    });
  });
  return index;
}

const MOST_RESULTS = 120;

/** Finds emoji by words of their English names, the closest first. */
export function searchEmoji(query: string): string[] {
  const wanted = query.trim().toLowerCase();
  const words = wanted.split(/\s+/);
  if (!wanted) return [];
  const distance = ({ name, text }: Entry) => {
    if (name === wanted) return 0;
    if (name.startsWith(wanted)) return 1;
    return text.includes(` ${words[0]}`) ? 2 : 3;
  };
  return searchIndex()
    .filter(({ text }) => words.every((word) => text.includes(word)))
    .map((entry) => ({ emoji: entry.emoji, distance: distance(entry) }))
    .sort((a, b) => a.distance - b.distance)
    .slice(0, MOST_RESULTS)
    .map(({ emoji }) => emoji);
}
