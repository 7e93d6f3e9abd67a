import { useEffect } from 'react';

import { perfMark } from '../../../services/perfLog';
import { catchUpConversationOnce } from '../../../sync/catchUp';
import { followChat } from '../../../services/chatChanges';
import { watchChat } from '../../../sync/liveEvents';
import { processReceiptQueueOnce } from '../../../sync/receiptQueue';
import { syncOwnMessageReceipts } from '../../../sync/receipts';
import { syncTodos } from '../../../sync/todos';
import { afterOpening } from '../openChat/afterOpening';
import type { OpenChat } from '../openChat/openChat';

/** First what the phone holds, then the server's news, then all that follows. */
export function useCatchUp({ id, ownUserId, feed }: OpenChat): void {
  useEffect(
    () =>
      afterOpening(() => {
        let isOpen = true;
        const stops = [followChat(id, () => void feed.reload()), watchChat(id)];

        async function catchUp(): Promise<void> {
          await feed.reload();
          perfMark('chat', 'local-messages');
          if (!isOpen) return;
          await catchUpConversationOnce(id).finally(async () => {
            // What came mustn't be missing when it is said that nothing did.
            if (feed.store.getState().messages.length === 0)
              await feed.reload();
            feed.noteServerAsked();
          });
          perfMark('chat', 'catch-up');
          void syncTodos();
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
