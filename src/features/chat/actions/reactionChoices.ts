import type { Reaction } from '../../../database/records';
import { EMOJI_CATEGORIES } from '../emoji/emojiData';

const QUICK = ['👍', '❤️', '😂', '😮', '😢', '🙏'];
const MOST_QUICK = 7;
/** Code points: longer ones are families and the like. */
const LONGEST = 8;

/** What this person has answered a message with. */
export const ownReactions = (
  reactions: readonly Reaction[],
  userId: string,
): string[] =>
  reactions.filter((one) => one.userId === userId).map(({ emoji }) => emoji);

/** The ones to choose with a tap, the person's own among them. */
export const quickReactions = (own: readonly string[]): string[] =>
  [...new Set([...QUICK, ...own])].slice(0, MOST_QUICK);

export const ALL_REACTIONS: readonly string[] = EMOJI_CATEGORIES.flatMap(
  ({ emojis }) => emojis.filter((emoji) => [...emoji].length <= LONGEST),
);
