import {
  listDueReceipts,
  postponeReceipts,
  type QueuedReceipts,
  RECEIPTS_A_PASS,
  removeQueuedReceipts,
} from '../database/dao/receiptQueueDao';
import { supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';
import { retryDelay } from '../utils/retryDelay';

type Outcome = 'sent' | 'waits' | 'lost';

/** A server that is busy or doesn't know this sign-in refuses nothing for good. */
const isRefusal = (status: number) =>
  status >= 400 && status < 500 && status !== 401 && status !== 429;

const tell = ({ kind, conversationId, messageIds }: QueuedReceipts) =>
  kind === 'delivered'
    ? supabase.rpc('mark_delivered_in_chats', { target_messages: messageIds })
    : supabase.rpc('mark_messages_read', {
        target_conversation: conversationId,
        target_messages: messageIds,
      });

async function send(receipts: QueuedReceipts): Promise<Outcome> {
  const { error, status } = await tell(receipts);
  if (!error) return 'sent';
  // Only a refusal counts: a lost network must never end a receipt.
  const attempts = receipts.attempts + Number(isRefusal(status));
  await postponeReceipts(receipts, {
    attempts,
    nextAttemptAt: new Date(Date.now() + retryDelay(attempts)),
    error: error.message,
  });
  return status === 0 ? 'lost' : 'waits';
}

/** Takes what was sent out of the queue together: each statement costs time. */
async function sendAll(due: QueuedReceipts[]): Promise<boolean> {
  const sent: number[] = [];
  try {
    for (const receipts of due) {
      const outcome = await send(receipts);
      if (outcome === 'lost') return false;
      if (outcome === 'sent') sent.push(...receipts.ids);
    }
  } finally {
    if (sent.length > 0) await removeQueuedReceipts(sent);
  }
  return sent.length > 0;
}

/** Tells the server what was delivered and read. */
export const processReceiptQueueOnce = coalesced(async () => {
  let isMore = true;
  while (isMore) {
    const due = await listDueReceipts();
    const isFull = due.flatMap(({ ids }) => ids).length === RECEIPTS_A_PASS;
    isMore = (await sendAll(due)) && isFull;
  }
});
