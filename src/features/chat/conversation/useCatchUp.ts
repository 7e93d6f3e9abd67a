import { useEffect } from 'react';

import { SessionKeyService } from '../../../crypto/SessionKeyService';
import { perfMark } from '../../../services/perfLog';
import { catchUpConversationOnce } from '../../../sync/catchUp';
import { onChatsChanged } from '../../../sync/chatChanges';
import { watchChat } from '../../../sync/liveEvents';
import { processReceiptQueueOnce } from '../../../sync/receiptQueue';
import { syncOwnMessageReceipts } from '../../../sync/receipts';
import { afterOpening } from './afterOpening';
import type { OpenChat } from './openChat';

/** First what the phone holds, then the server's news, then all that follows. */
export function useCatchUp({ id, ownUserId, feed }: OpenChat): void {
  useEffect(
    () =>
      afterOpening(() => {
        let isOpen = true;
        const reloadFor = (changed: string) => {
          if (changed === id) void feed.reload();
        };
        const stops = [
          onChatsChanged((ids) => ids.forEach(reloadFor)),
          // Messages that were locked can be read now.
          SessionKeyService.onKeysChanged(reloadFor),
          watchChat(id),
        ];

        async function catchUp(): Promise<void> {
          await feed.reload();
          perfMark('chat', 'local-messages');
          if (!isOpen) return;
          await catchUpConversationOnce(id);
          perfMark('chat', 'catch-up');
          await processReceiptQueueOnce();
          await syncOwnMessageReceipts(id, ownUserId);
        }
        catchUp().catch((error: unknown) =>
          console.warn('[Conversation] Catch-up failed:', error),
        );
        return () => {
          isOpen = false;
          stops.forEach((stop) => stop());
        };
      }),
    [id, ownUserId, feed],
  );
}
