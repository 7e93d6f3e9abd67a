import { getUnreadIncomingMessageIds } from '../database/dao/receiptsDao';
import { processReceiptQueueOnce } from './receiptQueue';
import { enqueueReadReceipt } from './receipts';
import { areReadReceiptsEnabled } from './userSettingsService';

/** Tells the senders, unless this person doesn't want that. */
export async function sendReadReceipts(
  conversationId: string,
  userId: string,
  until?: string,
): Promise<void> {
  const ids = await getUnreadIncomingMessageIds(conversationId, userId, until);
  if (ids.length === 0 || !(await areReadReceiptsEnabled())) return;
  await enqueueReadReceipt(conversationId, ids, userId);
  await processReceiptQueueOnce();
}
