import type { RemoteMessage } from '../services/backendRows';
import {
  fetchUnknownConversations,
  restoreConversationsWithNewMessages,
} from './conversationSync';
import { meetWriters } from './people';
import { processReceiptQueueOnce } from './receiptQueue';

/**
 * For messages that came on their own and are stored: brings their chats and the
 * people who wrote them, and tells the senders.
 */
export async function welcomeMessages(rows: RemoteMessage[]): Promise<void> {
  const meeting = meetWriters().catch((error: unknown) =>
    console.warn('[sync] Could not store who wrote:', error),
  );
  await restoreConversationsWithNewMessages();
  await fetchUnknownConversations(rows.map((row) => row.conversation_id));
  await processReceiptQueueOnce();
  await meeting;
}
