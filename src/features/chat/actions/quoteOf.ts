import { lockedState } from '../../../crypto/placeholders';
import type { Message, MessageType } from '../../../database/records';
import { parseTopicTag } from '../../../sync/topics';
import { toTypedText } from '../emoji/customEmoji';
import { writtenText } from './writtenText';

const LONGEST = 80;
const WITH_WORDS: MessageType[] = ['text', 'image', 'video'];

/** What somebody can read in a message; null for one without words. */
export function readableText(message: Message): string | null {
  if (!WITH_WORDS.includes(message.messageType) || lockedState(message))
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
