import type { Message } from '../src/database/records';

/** A text that Amal wrote and that was read; `changes` make another of it. */
export const textMessage = (
  content: string | null,
  changes: Partial<Message> = {},
): Message => ({
  id: 'm1',
  clientMessageId: 'm1',
  conversationId: 'c1',
  senderId: 'amal',
  messageType: 'text',
  content,
  encryptionVersion: 1,
  keyEpoch: 1,
  replyToMessageId: null,
  editedAt: null,
  deletedAt: null,
  expiresAt: null,
  createdAt: '2026-05-03T10:00:00.000Z',
  syncStatus: 'read',
  pinnedAt: null,
  refusal: null,
  starred: false,
  ...changes,
});
