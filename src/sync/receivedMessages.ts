import { SessionKeyService } from '../crypto/SessionKeyService';
import {
  type Received,
  storeRemoteMessages,
} from '../database/dao/remoteMessagesDao';
import type { RemoteMessage } from '../services/backendRows';
import { chatsChanged } from '../services/chatChanges';
import { requireStill } from '../services/signedInUser';

function isDeparture({ message_type, content }: RemoteMessage): boolean {
  if (message_type !== 'system') return false;
  try {
    const entry = JSON.parse(content ?? '') as { event?: unknown } | null;
    return entry?.event === 'member_left' || entry?.event === 'member_removed';
  } catch {
    return false;
  }
}

/** Takes over messages of the server with their files, and queues their delivered receipts. */
export async function storeReceivedMessages(
  rows: RemoteMessage[],
  received: Received,
): Promise<void> {
  requireStill(received.userId);
  // Whoever has left must not read on. Noted first: an entry that is stored
  // isn't looked at again.
  for (const row of rows.filter(isDeparture))
    await SessionKeyService.noteMemberLeft(row.conversation_id, row.created_at);
  await storeRemoteMessages(rows, received);
  chatsChanged(rows.map((row) => row.conversation_id));
}
