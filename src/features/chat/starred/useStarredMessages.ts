import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useMemo, useRef, useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { setMessageStarred } from '../../../database/dao/messageChangesDao';
import type { Message } from '../../../database/records';
import { chatsChanged, onChatsChanged } from '../../../services/chatChanges';
import { useChatLockStore, useMayNameChat } from '../../../services/chatLock';
import { onPeopleChanged } from '../../../services/peopleChanges';
import type { StarredMessage } from '../../../sync/messageStore';
import { coalesced } from '../../../utils/coalesced';
import { restInFront } from '../../../utils/restInFront';
import { reuseItems } from '../../../utils/reuse';
import { readStarred } from './starredMessages';

/** As many as a phone shows: a thousand take a while to open. */
const FIRST = 10;
/** A chat may change forty times a second. */
const REST_MS = 500;
/** The second tap meets the next message, which has moved up. */
const DOUBLE_TAP_MS = 300;

type Read = { messages: StarredMessage[]; isWhole: boolean };

const keyOf = ({ message }: StarredMessage) => message.clientMessageId;

/** `unstarred`: the ids of messages that lost their star meanwhile. */
function reader(
  show: (change: (shown: Read) => Read) => void,
  unstarred: Set<string>,
) {
  let isShown = false;
  return coalesced(async () => {
    unstarred.clear();
    if (!isShown) {
      const messages = await readStarred(FIRST);
      show(() => ({ messages, isWhole: messages.length < FIRST }));
    }
    const all = (await readStarred()).filter(
      ({ message }) => !unstarred.has(message.id),
    );
    isShown = true;
    show(({ messages }) => ({
      messages: reuseItems(messages, all, keyOf),
      isWhole: true,
    }));
    await restInFront(REST_MS);
  });
}

/**
 * The newest first. `isWhole`: all are there, and not only those that are seen
 * first. Those of locked chats are among them only while these are open.
 */
export function useStarredMessages() {
  const [{ messages, isWhole }, setRead] = useState<Read>({
    messages: [],
    isWhole: false,
  });
  const [hasFailed, setHasFailed] = useState(false);
  const [unstarred] = useState(() => new Set<string>());
  const [readAll] = useState(() => reader(setRead, unstarred));
  const { loaded, unreadable } = useChatLockStore();
  const mayName = useMayNameChat();

  const reload = useCallback(async () => {
    setHasFailed(false);
    await readAll().catch((error: unknown) => {
      console.warn('[StarredMessages] Could not load starred messages:', error);
      setHasFailed(true);
    });
  }, [readAll]);
  const isAbout = useStableCallback((chats: string[]) =>
    messages.some(({ message }) => chats.includes(message.conversationId)),
  );
  useFocusEffect(
    useCallback(() => {
      void reload();
      const stops = [
        onChatsChanged((chats) => {
          if (isAbout(chats)) void reload();
        }),
        onPeopleChanged(() => void reload()),
      ];
      return () => stops.forEach((stop) => stop());
      // Other chats may be shown once the lock has changed.
      // eslint-disable-next-line react-hooks/exhaustive-deps
    }, [reload, isAbout, mayName]),
  );

  const movedUpAt = useRef(-Infinity);
  const unstar = useStableCallback(async ({ id, conversationId }: Message) => {
    if (performance.now() - movedUpAt.current < DOUBLE_TAP_MS) return;
    try {
      await setMessageStarred(id, false);
    } catch (error) {
      console.warn('[StarredMessages] Could not remove a star:', error);
      return;
    }
    movedUpAt.current = performance.now();
    unstarred.add(id);
    setRead((read) => ({
      ...read,
      messages: read.messages.filter(({ message }) => message.id !== id),
    }));
    chatsChanged([conversationId]);
  });

  return {
    // The lock may have closed since they were read.
    messages: useMemo(
      () => messages.filter(({ message }) => mayName(message.conversationId)),
      [messages, mayName],
    ),
    isWhole: isWhole && loaded,
    hasFailed: hasFailed && !isWhole,
    isLockUnreadable: unreadable,
    reload,
    unstar,
  };
}
