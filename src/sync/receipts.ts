import { enqueueReceipts } from '../database/dao/receiptQueueDao';
import {
  applyReceipts,
  listOwnUnreadByOthers,
} from '../database/dao/receiptsDao';
import { remoteReceipt, type RemoteReceipt } from '../services/backendRows';
import { supabase } from '../services/supabase';
import { chatsChanged } from '../services/chatChanges';
import { onSignOut } from '../services/signOutHooks';
import { coalesced } from '../utils/coalesced';
import { processReceiptQueueOnce } from './receiptQueue';

/** As many own messages as anybody sees without looking back. */
const RECEIPTS_FOR = 60;

/** What other members' phones report. True when a status rose. */
async function apply(receipts: RemoteReceipt[]): Promise<boolean> {
  const changed = await applyReceipts(receipts);
  chatsChanged(changed);
  return changed.length > 0;
}

/** A text in a large group brings hundreds of receipts within a second. */
const REST_MS = 250;
let arrived: RemoteReceipt[] = [];
onSignOut(() => {
  arrived = [];
});

/** The first is stored at once, and what comes soon after it together. */
const applyArrived = coalesced(async () => {
  const receipts = arrived;
  arrived = [];
  await apply(receipts);
  await new Promise((resolve) => setTimeout(resolve, REST_MS));
});

export function applyReceiptEvent(receipt: RemoteReceipt): Promise<void> {
  arrived.push(receipt);
  return applyArrived();
}

/** The senders learn it with the next pass of the receipt queue. */
export const enqueueReadReceipt = (
  conversationId: string,
  messageIds: string[],
  userId: string,
) => enqueueReceipts(conversationId, messageIds, { userId, kind: 'read' });

/** A push proves the delivery, also before the message itself is here. */
export async function acknowledgeDelivery(
  { conversationId, messageId }: { conversationId: string; messageId: string },
  userId: string,
): Promise<void> {
  const receipt = { userId, kind: 'delivered' as const };
  await enqueueReceipts(conversationId, [messageId], receipt);
  await processReceiptQueueOnce();
}

async function pullReceipts(
  userId: string,
  conversationId?: string,
): Promise<boolean> {
  const messageIds = await listOwnUnreadByOthers(userId, {
    conversationId,
    limit: RECEIPTS_FOR,
  });
  if (messageIds.length === 0) return false;
  const { data } = await supabase.rpc('list_first_receipts', {
    messages: messageIds,
  });
  return apply(remoteReceipt.readAll(data));
}

/**
 * Receipts that were announced while this phone was away, for the newest own
 * messages of the chat that nobody has read yet. True when a status rose.
 */
export const syncOwnMessageReceipts = (
  conversationId: string,
  userId: string,
) => pullReceipts(userId, conversationId);

/** The same for the newest of all chats, as the chat list shows them. */
export const syncNewestReceipts = (userId: string) => pullReceipts(userId);
