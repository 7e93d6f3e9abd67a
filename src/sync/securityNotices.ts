import type { SecurityNotice } from '../database/dao/securityNoticesDao';
import type { Message } from '../database/records';

/** A notice takes its place in the chat like any message. */
export const noticeToMessage = (notice: SecurityNotice): Message => ({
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
  refusal: null,
  starred: false,
});
