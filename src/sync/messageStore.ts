import { MessageCryptoService } from '../crypto/MessageCryptoService';
import { ENCRYPTED_PLACEHOLDER } from '../crypto/placeholders';
import { SessionKeyService } from '../crypto/SessionKeyService';
import { readEncryptionState } from '../database/dao/conversationsDao';
import {
  readLaterMessage,
  readMessagePage,
  readMessages,
  readMessagesWithContent,
  readNewestTexts,
  readPinnedMessage,
  readStarredMessages,
  type StoredMessage,
} from '../database/dao/messagesDao';
import {
  type OutboxPayload,
  storeOutgoingMessage,
} from '../database/dao/outboxDao';
import {
  storeRemoteMessages,
  type SyncCursor,
} from '../database/dao/remoteMessagesDao';
import {
  readSecurityNotices,
  type SecurityNotice,
} from '../database/dao/securityNoticesDao';
import type { Message, MessageType } from '../database/records';
import { digest } from '../platform/digest';
import type { RemoteMessage } from '../services/backendRows';
import { serverNow } from '../services/serverClock';
import { requireStill } from '../services/signedInUser';
import { chatsChanged } from '../services/chatChanges';
import { newestFirst, placeOf } from './messageOrder';
import { sealForChat } from './sealing';

const PAGE = 40;
/** A key may have to come over the network; what was written is kept by then. */
const SEALING_LIMIT_MS = 300;
const OPENED_AT_ONCE = 200;

const now = () => serverNow().toISOString();

export type OutgoingMessage = {
  conversationId: string;
  senderId: string;
  content: string | null;
  messageType?: MessageType;
  replyToMessageId?: string | null;
  /** Chosen by whoever shows the message before it is stored. */
  clientMessageId?: string;
  createdAt?: string;
};

type Stored = Pick<
  OutboxPayload,
  'content' | 'encryptionVersion' | 'keyEpoch' | 'awaitingKey'
>;

async function within<T>(ms: number, work: Promise<T>): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The key takes too long')), ms);
  });
  try {
    return await Promise.race([work, limit]);
  } finally {
    clearTimeout(timer);
  }
}

/** Sealed where the chat asks for it, or readable until the outbox can. */
async function sealedForStore(
  { conversationId, senderId, content }: OutgoingMessage,
  clientMessageId: string,
): Promise<Stored> {
  const readable = { content, encryptionVersion: 0, keyEpoch: 0 };
  const state = await readEncryptionState(conversationId);
  // Of a chat that isn't here nobody knows whether it is encrypted.
  if (!state) return { ...readable, awaitingKey: true };
  if (state.version === 0) return readable;
  if (content === null)
    return { content, encryptionVersion: state.version, keyEpoch: state.epoch };
  try {
    const sealed = await within(
      SEALING_LIMIT_MS,
      sealForChat(conversationId, content, { senderId, clientMessageId }),
    );
    return { ...sealed, encryptionVersion: state.version };
  } catch (error) {
    console.warn(
      '[Messages] Holding the message until its encryption key is ready:',
      error,
    );
    return { ...readable, awaitingKey: true };
  }
}

/** A message as it is shown until the database has it. */
export const newMessage = ({
  conversationId,
  senderId,
  content,
  messageType = 'text',
  replyToMessageId = null,
  clientMessageId = digest.randomUUID(),
  createdAt = now(),
}: OutgoingMessage): Message => ({
  id: clientMessageId,
  clientMessageId,
  conversationId,
  senderId,
  messageType,
  content,
  encryptionVersion: 0,
  keyEpoch: 0,
  replyToMessageId,
  editedAt: null,
  deletedAt: null,
  expiresAt: null,
  createdAt,
  syncStatus: 'sending',
  pinnedAt: null,
  starred: false,
});

/**
 * Keeps what was written, together with its place in the outbox. Returns the
 * message as it is shown, with its readable text.
 */
export async function insertOutgoingMessage(
  written: OutgoingMessage,
): Promise<Message> {
  const { content, ...message } = newMessage(written);
  const { conversationId, messageType, replyToMessageId } = message;
  const stored = await sealedForStore(written, message.clientMessageId);
  const { encryptionVersion, keyEpoch } = stored;
  const shown = { ...message, encryptionVersion, keyEpoch };
  const createdAt = await storeOutgoingMessage(
    { ...shown, storedContent: stored.content },
    { conversationId, messageType, replyToMessageId, ...stored },
  );
  chatsChanged([conversationId]);
  return { ...shown, createdAt, content };
}

/** A file's message; the file itself follows under its client message id. */
export const insertOutgoingMediaMessage = (
  message: Pick<OutgoingMessage, 'conversationId' | 'senderId'> & {
    messageType: MessageType;
    /** The caption. */
    content?: string | null;
  },
) =>
  insertOutgoingMessage({
    ...message,
    content: message.content?.trim() || null,
  });

export const insertOutgoingVoiceMessage = ({
  conversationId,
  senderId,
  viewOnce = false,
}: Pick<OutgoingMessage, 'conversationId' | 'senderId'> & {
  viewOnce?: boolean;
}) =>
  insertOutgoingMessage({
    conversationId,
    senderId,
    content: null,
    messageType: viewOnce ? 'view_once_voice' : 'voice',
  });

function isDeparture({ message_type, content }: RemoteMessage): boolean {
  if (message_type !== 'system') return false;
  try {
    const entry = JSON.parse(content ?? '') as { event?: unknown } | null;
    return entry?.event === 'member_left' || entry?.event === 'member_removed';
  } catch {
    return false;
  }
}

/** Takes over messages of the server, and queues their delivered receipts. */
export async function storeReceivedMessages(
  rows: RemoteMessage[],
  { userId, cursors }: { userId: string; cursors?: SyncCursor[] },
): Promise<void> {
  requireStill(userId);
  // Whoever has left must not read on. Noted first: an entry that is stored
  // isn't looked at again.
  for (const row of rows.filter(isDeparture))
    await SessionKeyService.noteMemberLeft(row.conversation_id, row.created_at);
  await storeRemoteMessages(rows, { userId, cursors });
  chatsChanged(rows.map((row) => row.conversation_id));
}

async function open({
  storedContent,
  ...message
}: StoredMessage): Promise<Message> {
  if (message.encryptionVersion === 0 || !storedContent)
    return { ...message, content: storedContent };
  const { conversationId, keyEpoch, senderId, clientMessageId } = message;
  const content = await MessageCryptoService.decrypt(
    conversationId,
    keyEpoch,
    storedContent,
    { senderId, clientMessageId },
    { forDisplay: true },
  ).catch((error: unknown) => {
    // One key that can't be read at the moment must not hide the whole chat.
    console.warn('[Messages] Could not open a message:', error);
    return ENCRYPTED_PLACEHOLDER;
  });
  return { ...message, content };
}

const openAll = (messages: StoredMessage[]) => Promise.all(messages.map(open));

const SECURITY_NOTICE_PREFIX = 'sec:';
export const isSecurityNoticeId = (id: string) =>
  id.startsWith(SECURITY_NOTICE_PREFIX);

const noticeToMessage = (notice: SecurityNotice): Message => ({
  id: notice.id,
  clientMessageId: notice.id,
  conversationId: notice.conversationId,
  senderId: notice.userId,
  messageType: 'system',
  content: JSON.stringify({
    event: 'security_notice',
    kind: notice.kind,
    user_name: notice.userName,
  }),
  encryptionVersion: 0,
  keyEpoch: 0,
  replyToMessageId: null,
  editedAt: null,
  deletedAt: null,
  expiresAt: null,
  createdAt: notice.createdAt,
  syncStatus: 'sent',
  pinnedAt: null,
  starred: false,
});

/**
 * A page of the chat, newest first. The next one is asked for with the oldest
 * item of the page before.
 */
export async function getConversationMessages(
  conversationId: string,
  { limit = PAGE, before }: { limit?: number; before?: Message } = {},
): Promise<Message[]> {
  const place = before ? placeOf(before) : null;
  const [messages, notices] = await Promise.all([
    readMessagePage(conversationId, { limit, before: place, now: now() }).then(
      openAll,
    ),
    readSecurityNotices(conversationId, {
      limit,
      before: place?.waiting ? null : place,
    }),
  ]);
  if (notices.length === 0) return messages;
  return [...messages, ...notices.map(noticeToMessage)]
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
): Promise<Message | null> {
  const after = placeOf(message);
  if (after.waiting) return null;
  const later = await readLaterMessage(message.conversationId, {
    after,
    places,
    now: now(),
  });
  return later && open(later);
}

/** By id; those that aren't here are absent. */
export async function getMessagesByIds(
  ids: string[],
): Promise<Map<string, Message>> {
  const wanted = [...new Set(ids)].filter((id) => id !== '');
  if (wanted.length === 0) return new Map();
  const messages = await openAll(await readMessages(wanted, now()));
  return new Map(messages.map((message) => [message.id, message]));
}

export async function getPinnedMessage(
  conversationId: string,
): Promise<Message | null> {
  const message = await readPinnedMessage(conversationId, now());
  return message && open(message);
}

export async function getStarredMessages() {
  const starred = await readStarredMessages(now());
  return Promise.all(
    starred.map(async ({ message, ...names }) => ({
      message: await open(message),
      ...names,
    })),
  );
}

/** What was written in the chat last, the newest first. */
export async function getNewestTexts(
  conversationId: string,
  limit: number,
): Promise<Message[]> {
  const options = { limit, now: now(), onlyTexts: true };
  return openAll(await readMessagesWithContent(conversationId, options));
}

const contains = (message: Message, needle: string) =>
  message.content?.toLowerCase().includes(needle) ?? false;

/**
 * Sealed texts can only be searched one by one, so it looks at the newest and
 * stops when it has found enough.
 */
async function search<Item>(
  items: Item[],
  messageOf: (item: Item) => StoredMessage,
  { needle, limit }: { needle: string; limit: number },
): Promise<{ item: Item; message: Message }[]> {
  const hits: { item: Item; message: Message }[] = [];
  for (
    let start = 0;
    start < items.length && hits.length < limit;
    start += OPENED_AT_ONCE
  ) {
    const batch = items.slice(start, start + OPENED_AT_ONCE);
    const opened = await openAll(batch.map(messageOf));
    batch.forEach((item, index) => {
      const message = opened[index];
      if (message && contains(message, needle)) hits.push({ item, message });
    });
  }
  return hits.slice(0, limit);
}

export async function searchConversationMessages(
  conversationId: string,
  query: string,
  { scanLimit = 1_000, resultLimit = 100 } = {},
): Promise<Message[]> {
  const needle = query.trim().toLowerCase();
  if (needle === '') return [];
  const messages = await readMessagesWithContent(conversationId, {
    limit: scanLimit,
    now: now(),
  });
  const hits = await search(messages, (message) => message, {
    needle,
    limit: resultLimit,
  });
  return hits.map(({ message }) => message);
}

/** `excludeConversationIds`: locked chats, which aren't even opened. */
export async function searchAllMessages(
  query: string,
  {
    scanLimit = 4_000,
    resultLimit = 60,
    excludeConversationIds = [],
  }: {
    scanLimit?: number;
    resultLimit?: number;
    excludeConversationIds?: string[];
  } = {},
): Promise<{ message: Message; conversationTitle: string }[]> {
  const needle = query.trim().toLowerCase();
  if (needle === '') return [];
  const texts = await readNewestTexts({
    limit: scanLimit,
    excludeConversationIds,
    now: now(),
  });
  const hits = await search(texts, ({ message }) => message, {
    needle,
    limit: resultLimit,
  });
  return hits.map(({ item, message }) => ({
    message,
    conversationTitle: item.conversationTitle,
  }));
}
