import {
  listDueReceipts,
  postponeReceipts,
  type QueuedReceipts,
  removeQueuedReceipts,
} from '../database/dao/receiptQueueDao';
import { supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';
import { retryDelay } from '../utils/retryDelay';

async function send(receipts: QueuedReceipts): Promise<void> {
  const { id, conversationId, messageIds, kind } = receipts;
  const { error } = await supabase.rpc(`mark_messages_${kind}`, {
    target_conversation: conversationId,
    target_messages: messageIds,
  });
  if (!error) return removeQueuedReceipts(id);
  // Only a refusal counts: a lost network must never end a receipt.
  const attempts = receipts.attempts + (error.code ? 1 : 0);
  await postponeReceipts(id, {
    attempts,
    nextAttemptAt: new Date(Date.now() + retryDelay(attempts)),
    error: error.message,
  });
}

/** Tells the server what was delivered and read. */
export const processReceiptQueueOnce = coalesced(async () => {
  for (const receipts of await listDueReceipts()) await send(receipts);
});
