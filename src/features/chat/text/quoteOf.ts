import { lockedState } from '../../../crypto/placeholders';
import { kindOf } from '../../../database/messageKinds';
import type { Message } from '../../../database/records';
import { parseTopicTag } from '../../../sync/topics';
import { toTypedText } from '../emoji/customEmoji';
import { writtenText } from './writtenText';

const LONGEST = 80;

/** What somebody can read in a message; null for one without words. */
export function readableText(message: Message): string | null {
  if (!kindOf(message.messageType).hasWords || lockedState(message))
    return null;
  return writtenText(message) || null;
}

/** Names a message of a group in another chat, as the composer takes it. */
export function quoteOf(message: Message, groupName: string): string {
  const text = readableText(message) ?? '';
  const words = toTypedText(parseTopicTag(text)?.body ?? text)
    .replace(/\s+/g, ' ')
    .trim();
  if (words === '') return `your message in ${groupName}`;
  const letters = [...words];
  const rest = letters.length > LONGEST ? '…' : '';
  return `"${letters.slice(0, LONGEST).join('')}${rest}" in ${groupName}`;
}
