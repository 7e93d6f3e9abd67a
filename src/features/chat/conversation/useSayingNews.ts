import { useEffect } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { lockedState } from '../../../crypto/placeholders';
import type { Message } from '../../../database/records';
import { sayAloud } from '../../../platform/sayAloud';
import { RealtimeManager } from '../../../services/RealtimeManager';
import { spokenMessage } from '../bubbles/spokenMessage';
import { afterOpening } from '../openChat/afterOpening';
import type { OpenChat } from '../openChat/openChat';
import type { NameOf } from '../openChat/useChatDetails';

/**
 * Says what others write while the person is there. Only what the server announces
 * is said: whatever is read later, or further up, comes without that.
 */
export function useSayingNews(
  { id, ownUserId, feed }: OpenChat,
  nameOf: NameOf,
  isVisible: boolean,
): void {
  const say = useStableCallback((message: Message) => {
    const isSystem = message.messageType === 'system';
    const { attachments } = feed.store.getState();
    sayAloud(
      spokenMessage(message, {
        senderName: isSystem ? null : nameOf(message.senderId),
        isOwn: false,
        durationMs: attachments.get(message.clientMessageId)?.durationMs,
        footer: '',
      }),
    );
  });
  useEffect(() => {
    if (!isVisible) return;
    return afterOpening(() => {
      const announced = new Set<unknown>();
      const stops = [
        RealtimeManager.subscribeToConversation(id, ({ type, row }) => {
          const { messages, hasNewer } = feed.store.getState();
          const isNews =
            type === 'message_insert' &&
            row.sender_id !== ownUserId &&
            !hasNewer &&
            !messages.some((message) => message.id === row.id);
          if (isNews) announced.add(row.id);
        }),
        feed.store.subscribe(({ messages }) => {
          if (announced.size === 0) return;
          // The oldest first.
          for (const message of [...messages].reverse())
            // One whose key is on its way is said when it can be read.
            if (
              announced.has(message.id) &&
              lockedState(message) !== 'waiting'
            ) {
              announced.delete(message.id);
              say(message);
            }
        }),
      ];
      return () => stops.forEach((stop) => stop());
    });
  }, [id, ownUserId, feed, say, isVisible]);
}
