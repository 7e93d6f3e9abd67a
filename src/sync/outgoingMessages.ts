import { readEncryptionState } from '../database/dao/conversationsDao';
import {
  type OutboxPayload,
  storeOutgoingMessage,
} from '../database/dao/outboxDao';
import type { Message, MessageType } from '../database/records';
import { digest } from '../platform/digest';
import { chatsChanged } from '../services/chatChanges';
import { serverNow } from '../services/serverClock';
import { sealForChat } from './sealing';

/** A key may have to come over the network; what was written is kept by then. */
const SEALING_LIMIT_MS = 300;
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
  createdAt = serverNow().toISOString(),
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
