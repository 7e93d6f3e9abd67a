import {
  readStarredMessages,
  readMessagesWithContent,
} from '../database/dao/messageSearchDao';
import {
  readImportedMessages,
  readLaterImportedMessages,
} from '../database/dao/importedMessagesDao';
import {
  readLaterMessages,
  readMessagePage,
  readMessages,
  readPinnedMessage,
} from '../database/dao/messagesDao';
import { readSecurityNotices } from '../database/dao/securityNoticesDao';
import type { Message } from '../database/records';
import { serverNow } from '../services/serverClock';
import { importedToMessage } from './importedMessages';
import { newestFirst, placeOf } from './messageOrder';
import { inSlices } from '../utils/inSlices';
import { openMessage, openMessages } from './openedMessages';
import { noticeToMessage } from './securityNotices';
import { sortChangedTexts } from './topicMessages';

const PAGE = 40;

const now = () => serverNow().toISOString();

/**
 * A page of the chat, newest first. The next one is asked for with the oldest
 * item of the page before. `topic`: a key, for its messages alone, as far back
 * as the chat has been looked through for topics.
 */
export async function getConversationMessages(
  conversationId: string,
  {
    limit = PAGE,
    before,
    topic = null,
  }: { limit?: number; before?: Message; topic?: string | null } = {},
): Promise<Message[]> {
  const place = before ? placeOf(before) : null;
  const page = { limit, before: place, topic, now: now() };
  if (topic !== null) {
    await sortChangedTexts(conversationId);
    return openMessages(await readMessagePage(conversationId, page));
  }
  const others = { limit, before: place?.waiting ? null : place };
  const [stored, notices, [firstImported]] = await Promise.all([
    readMessagePage(conversationId, page),
    readSecurityNotices(conversationId, others),
    readImportedMessages(conversationId, { ...others, limit: 1 }),
  ]);
  // Below it, a full page has no room.
  const end = stored[limit - 1]?.createdAt ?? '';
  const [messages, imported] = await Promise.all([
    openMessages(stored),
    // Most chats have none, and needn't wait for another answer.
    firstImported && firstImported.sentAt >= end
      ? readImportedMessages(conversationId, others)
      : [],
  ]);
  if (notices.length + imported.length === 0) return messages;
  return [
    ...messages,
    ...notices.map(noticeToMessage),
    ...imported.map((row) => importedToMessage(conversationId, row)),
  ]
    .sort(newestFirst)
    .slice(0, limit);
}

/**
 * The message of the same chat that came this many places later. Null when that
 * leads to the end, where a page needs no place to begin.
 */
export async function getLaterMessage(
  message: Message,
  places: number,
  topic: string | null = null,
): Promise<Message | null> {
  const after = placeOf(message);
  if (after.waiting) return null;
  const { conversationId } = message;
  const next = { after, limit: places };
  const [stored, imported] = await Promise.all([
    readLaterMessages(conversationId, { ...next, topic, now: now() }),
    topic === null ? readLaterImportedMessages(conversationId, next) : [],
  ]);
  const later = [
    ...stored,
    ...imported.map((row) => importedToMessage(conversationId, row)),
  ]
    .sort((a, b) => newestFirst(b, a))
    .at(places - 1);
  if (!later) return null;
  return 'storedContent' in later ? openMessage(later) : later;
}

/** By id; those that aren't here are absent. */
export async function getMessagesByIds(
  ids: string[],
): Promise<Map<string, Message>> {
  const wanted = [...new Set(ids)].filter((id) => id !== '');
  if (wanted.length === 0) return new Map();
  const messages = await openMessages(await readMessages(wanted, now()));
  return new Map(messages.map((message) => [message.id, message]));
}

export async function getPinnedMessage(
  conversationId: string,
): Promise<Message | null> {
  const message = await readPinnedMessage(conversationId, now());
  return message && openMessage(message);
}

export type StarredMessage = {
  message: Message;
  conversationTitle: string;
  senderName: string;
};

/** `excludeConversationIds`: locked chats, which aren't even opened. */
export async function getStarredMessages({
  limit,
  excludeConversationIds = [],
}: {
  limit?: number;
  excludeConversationIds?: string[];
} = {}): Promise<StarredMessage[]> {
  const starred = await readStarredMessages({
    limit,
    excludeConversationIds,
    now: now(),
  });
  const opened: StarredMessage[] = [];
  for await (const { message, ...names } of inSlices(starred))
    opened.push({ message: await openMessage(message), ...names });
  return opened;
}

/** What was written in the chat last, the newest first. */
export async function getNewestTexts(
  conversationId: string,
  limit: number,
): Promise<Message[]> {
  const options = { limit, now: now(), onlyTexts: true };
  const stored = await readMessagesWithContent(conversationId, options);
  const opened: Message[] = [];
  for await (const message of inSlices(stored))
    opened.push(await openMessage(message));
  return opened;
}
