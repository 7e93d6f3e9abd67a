import { useEffect, useState } from 'react';

import {
  listChatMedia,
  type ListedMedia,
} from '../../../database/dao/attachmentsDao';
import type { Attachment } from '../../../database/records';
import { followChat } from '../../../services/chatChanges';
import { coalesced } from '../../../utils/coalesced';
import { afterOpening } from '../openChat/afterOpening';
import type { Range } from './paging';

type Shown = {
  items: ListedMedia[];
  index: number;
  /** Of the item in view, counted from the one that was tapped. */
  place: number;
  isListed: boolean;
};

/** Places stay as they are when photos come or go before them. */
function follow(shown: Shown, items: ListedMedia[]): Shown {
  const { index, isListed } = shown;
  const held = shown.items[index];
  const found = items.findIndex(
    ({ id, clientMessageId }) =>
      id === held?.id || clientMessageId === held?.clientMessageId,
  );
  if (found >= 0) return { ...shown, items, index: found, isListed: true };
  // A sticker stands alone. What was deleted makes room for the next.
  return isListed
    ? { ...shown, items, index: Math.min(index, items.length - 1) }
    : shown;
}

/** The photos and videos of the chat, around the one that was tapped. */
export function useChatMedia(tapped: Attachment) {
  const { id, mimeType, messageId, conversationId } = tapped;
  const [shown, setShown] = useState<Shown>({
    // Until an own message is sent, these ids are the same.
    items: [{ id, mimeType, clientMessageId: messageId }],
    index: 0,
    place: 0,
    isListed: false,
  });

  useEffect(
    () =>
      afterOpening(() => {
        let isOpen = true;
        const read = coalesced(async () => {
          const items = await listChatMedia(conversationId);
          if (isOpen) setShown((before) => follow(before, items));
        });
        const report = (error: unknown) =>
          console.warn('[MediaViewer] Could not list the chat media:', error);
        read().catch(report);
        const stop = followChat(
          conversationId,
          () => void read().catch(report),
        );
        return () => {
          isOpen = false;
          stop();
        };
      }),
    [conversationId],
  );

  const { items, index, place } = shown;
  const first = place - index;
  return {
    /** Null when everything was deleted meanwhile. */
    current: items[index] ?? null,
    itemAt: (at: number): ListedMedia | undefined => items[at - first],
    place,
    range: { first, last: first + items.length - 1 } satisfies Range,
    turnTo(next: number) {
      setShown((before) => {
        const to = before.index + next - before.place;
        return before.items[to]
          ? { ...before, index: to, place: next }
          : before;
      });
    },
  };
}
