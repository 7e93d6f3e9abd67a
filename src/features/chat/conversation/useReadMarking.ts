import { useEffect } from 'react';

import { lockedState } from '../../../crypto/placeholders';
import {
  getUnreadIncomingCount,
  markConversationRead,
} from '../../../database/dao/receiptsDao';
import { useIsTouched } from '../../../platform/touched';
import { chatsChanged } from '../../../services/chatChanges';
import { serverNow } from '../../../services/serverClock';
import { sendReadReceipts } from '../../../sync/readReceipts';
import { coalesced } from '../../../utils/coalesced';
import { afterOpening } from '../openChat/afterOpening';
import type { OpenChat } from '../openChat/openChat';

/** What the person sees is read: on this phone at once, for the others after. */
export function useReadMarking(
  { id, ownUserId, feed }: OpenChat,
  isVisible: boolean,
): void {
  const isSeen = useIsTouched() && isVisible;
  useEffect(() => {
    if (!isSeen) return;
    return afterOpening(() => {
      /** What comes from then on, the person hasn't seen. */
      let leftAt: string | undefined;
      // Once without anything new: receipts may have been allowed only now.
      let isOwed = true;
      const mark = coalesced(async () => {
        const { messages } = feed.store.getState();
        if (messages.length === 0) return;
        const unread = await getUnreadIncomingCount(id, ownUserId);
        if (unread > 0) {
          await markConversationRead(id, ownUserId, leftAt);
          chatsChanged([id]);
        }
        if (unread > 0 || isOwed) {
          // What opens only later is read then.
          isOwed = messages.some(
            (message) => lockedState(message) === 'waiting',
          );
          await sendReadReceipts(id, ownUserId, leftAt);
        }
      });
      const run = () => {
        mark().catch((error: unknown) =>
          console.warn('[Conversation] Could not mark messages read:', error),
        );
      };
      run();
      const stop = feed.store.subscribe((state, previous) => {
        if (state.messages !== previous.messages) run();
      });
      return () => {
        leftAt = serverNow().toISOString();
        stop();
      };
    });
  }, [id, ownUserId, feed, isSeen]);
}
