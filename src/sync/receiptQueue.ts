import {
  listDueReceipts,
  postponeReceipts,
  type QueuedReceipts,
  removeQueuedReceipts,
} from '../database/dao/receiptQueueDao';
import { supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';
import { retryDelay } from '../utils/retryDelay';

type Outcome = 'sent' | 'waits' | 'lost';

/** A server that is busy or doesn't know this sign-in refuses nothing for good. */
const isRefusal = (status: number) =>
  status >= 400 && status < 500 && status !== 401 && status !== 429;

async function send(receipts: QueuedReceipts): Promise<Outcome> {
  const { conversationId, messageIds, kind } = receipts;
  const { error, status } = await supabase.rpc(`mark_messages_${kind}`, {
    target_conversation: conversationId,
    target_messages: messageIds,
  });
  if (!error) {
    await removeQueuedReceipts(receipts);
    return 'sent';
  }
  // Only a refusal counts: a lost network must never end a receipt.
  const attempts = receipts.attempts + Number(isRefusal(status));
  await postponeReceipts(receipts, {
    attempts,
    nextAttemptAt: new Date(Date.now() + retryDelay(attempts)),
    error: error.message,
  });
  return status === 0 ? 'lost' : 'waits';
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
