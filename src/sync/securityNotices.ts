import type { SecurityNotice } from '../database/dao/securityNoticesDao';
import type { Message } from '../database/records';
import { PLAIN_MESSAGE } from './plainMessage';

/** A notice takes its place in the chat like any message. */
export const noticeToMessage = (notice: SecurityNotice): Message => ({
  ...PLAIN_MESSAGE,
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
  createdAt: notice.createdAt,
  syncStatus: 'sent',
});
