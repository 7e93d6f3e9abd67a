// Writes the emoji picker's table from the Unicode data of the package
// unicode-emoji-json: npx tsx scripts/make-emoji-data.ts
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';

import { isHiddenEmoji } from '../src/features/chat/emoji/hiddenEmoji';

type Emoji = {
  emoji: string;
  name: string;
  slug: string;
  emoji_version: string;
};
type Group = { name: string; slug: string; emojis: Emoji[] };

/** Every phone that the application runs on draws emoji up to this version. */
const EVERYWHERE = 4;
/** No phone draws newer ones yet. */
const NEWEST = 15.1;

const groups = createRequire(import.meta.url)(
  'unicode-emoji-json/data-by-group.json',
) as Group[];

const wordsOf = (text: string) =>
  text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

const withVersion = ({ emoji, emoji_version }: Emoji) =>
  Number(emoji_version) > EVERYWHERE ? emoji + Number(emoji_version) : emoji;

/** Some signs are searched by words that their names don't hold. */
function withOtherWords({ name, slug }: Emoji) {
  const known = new Set(wordsOf(name.normalize('NFD').replace(/\p{M}/gu, '')));
  const others = slug.split('_').filter((word) => !known.has(word));
  return others.length > 0 ? `${name}|${others.join(' ')}` : name;
}

const table = groups.map(({ name, slug, emojis }) => {
  const offered = emojis.filter(
    (entry) =>
      Number(entry.emoji_version) <= NEWEST && !isHiddenEmoji(entry.emoji),
  );
  return `  {
    slug: ${JSON.stringify(slug)},
    label: ${JSON.stringify(name)},
    emojis: ${JSON.stringify(offered.map(withVersion).join(' '))},
    names: ${JSON.stringify(offered.map(withOtherWords).join(';'))},
  },`;
});

writeFileSync(
  new URL('../src/features/chat/emoji/emojiTable.ts', import.meta.url),
  `// Made by scripts/make-emoji-data.ts.

/**
 * One text for each group instead of thousands of objects: quick to load. A
 * number behind an emoji is the version that brought it, where not every phone
 * has it.
 */
export const EMOJI_TABLE = [
${table.join('\n')}
] as const;
`,
);
