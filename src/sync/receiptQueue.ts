import {
  listDueReceipts,
  postponeReceipts,
  type QueuedReceipts,
  removeQueuedReceipts,
} from '../database/dao/receiptQueueDao';
import { supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';
import { retryDelay } from '../utils/retryDelay';

type Outcome = 'sent' | 'refused' | 'lost';

async function send(receipts: QueuedReceipts): Promise<Outcome> {
  const { id, conversationId, messageIds, kind } = receipts;
  const { error } = await supabase.rpc(`mark_messages_${kind}`, {
    target_conversation: conversationId,
    target_messages: messageIds,
  });
  if (!error) {
    await removeQueuedReceipts(id);
    return 'sent';
  }
  // Only a refusal counts: a lost network must never end a receipt.
  const wasRefused = Boolean(error.code);
  const attempts = receipts.attempts + Number(wasRefused);
  await postponeReceipts(id, {
    attempts,
    nextAttemptAt: new Date(Date.now() + retryDelay(attempts)),
    error: error.message,
  });
  return wasRefused ? 'refused' : 'lost';
}

/** Tells the server what was delivered and read. */
export const processReceiptQueueOnce = coalesced(async () => {
  let sent = true;
  while (sent) {
    sent = false;
    for (const receipts of await listDueReceipts()) {
      const outcome = await send(receipts);
      if (outcome === 'lost') return;
      if (outcome === 'sent') sent = true;
    }
  }
});
