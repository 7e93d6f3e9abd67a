import type { PlainKey } from '../../../i18n/types';
import { CUSTOM_EMOJI, searchCustomEmoji } from './customEmoji';
import { EMOJI_CATEGORIES, searchEmoji } from './emojiData';

export type PickerCategory = {
  id: string;
  icon: string;
  label: PlainKey<'picker'>;
  emojis: readonly string[];
};

const LABELS: Record<string, PlainKey<'picker'>> = {
  smileys: 'catSmileys',
  people: 'catPeople',
  animals: 'catAnimals',
  food: 'catFood',
  travel: 'catTravel',
  activities: 'catActivities',
  objects: 'catObjects',
  symbols: 'catSymbols',
  flags: 'catFlags',
};

/** Our own emoji stand first in the category that they belong to. */
const categories: readonly PickerCategory[] = EMOJI_CATEGORIES.map(
  ({ id, icon, emojis }) => ({
    id,
    icon,
    label: LABELS[id] ?? 'emoji',
    emojis: [
      ...CUSTOM_EMOJI.filter(({ category }) => category === id).map(
        ({ sent }) => sent,
      ),
      ...emojis,
    ],
  }),
);

export const RECENT = 'recent';

export const pickerCategories = (
  recent: readonly string[],
): readonly PickerCategory[] =>
  recent.length === 0
    ? categories
    : [
        { id: RECENT, icon: '🕘', label: 'recent', emojis: recent },
        ...categories,
      ];

export const findEmoji = (query: string): string[] => [
  ...searchCustomEmoji(query),
  ...searchEmoji(query),
];
