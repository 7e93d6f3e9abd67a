import { useEffect, useRef, useState, type RefObject } from 'react';
import type {
  FlatList,
  NativeScrollEvent,
  NativeSyntheticEvent,
} from 'react-native';
import { useStore } from 'zustand';

import { useStableCallback } from '../../../components/useStableCallback';
import type { Message } from '../../../database/records';
import type { MessageFeed } from './messageFeed';

/** Further away from the newest message than this, there is a way back. */
const FAR_FROM_NEWEST = 260;
/** Closer than this, the person reads along: new messages come into view. */
const READING_ALONG = 100;
/** How long a message that was looked for stands out. */
const MARKED_MS = 1_600;
/** A row can be gone to once it was drawn; that takes a few frames. */
const MOST_TRIES = 30;

const KEEP_PLACE = { minIndexForVisible: 0 };
const KEEP_PLACE_OR_FOLLOW = {
  ...KEEP_PLACE,
  autoscrollToTopThreshold: READING_ALONG,
};

/** Where in the chat the person is, and how they get elsewhere. */
export function useListPosition(
  list: RefObject<FlatList<Message> | null>,
  feed: MessageFeed,
  ownUserId: string,
  rowsOnScreen: number,
) {
  const offset = useRef(0);
  const target = useRef<{ messageId: string; triesLeft: number } | null>(null);
  const [isScrolledFar, setIsScrolledFar] = useState(false);
  const [found, setFound] = useState<string | null>(null);
  const part = useStore(feed.store, (state) => state.part);
  const hasNewer = useStore(feed.store, (state) => state.hasNewer);

  /** False when the row isn't there, or was never drawn. */
  const wasDrawn = useRef(true);
  const onScrollToIndexFailed = useStableCallback(() => {
    wasDrawn.current = false;
  });
  function scrollTo(messageId: string, animated: boolean): boolean {
    const { messages } = feed.store.getState();
    const index = messages.findIndex(({ id }) => id === messageId);
    if (index < 0) return false;
    wasDrawn.current = true;
    list.current?.scrollToIndex({ index, viewPosition: 0.5, animated });
    return wasDrawn.current;
  }

  const bringIntoView = useStableCallback((messageId: string) => {
    setFound(messageId);
    if (scrollTo(messageId, true)) return;
    target.current = { messageId, triesLeft: MOST_TRIES };
    void feed.goTo(messageId, rowsOnScreen);
  });
  // Another part of the chat is drawn from its newest message on.
  const hasArrived = useStableCallback((): boolean => {
    const { current } = target;
    if (!current) return true;
    current.triesLeft -= 1;
    const isDone =
      scrollTo(current.messageId, false) || current.triesLeft === 0;
    if (isDone) {
      target.current = null;
      void feed.loadNewer();
    }
    return isDone;
  });
  useEffect(() => {
    offset.current = 0;
    let frame: number;
    const arrive = () => {
      if (!hasArrived()) frame = requestAnimationFrame(arrive);
    };
    frame = requestAnimationFrame(arrive);
    return () => cancelAnimationFrame(frame);
  }, [part, hasArrived]);

  useEffect(() => {
    if (found === null) return;
    const timer = setTimeout(() => setFound(null), MARKED_MS);
    return () => clearTimeout(timer);
  }, [found, part]);

  const scrollToNewest = useStableCallback((animated: boolean) =>
    list.current?.scrollToOffset({ offset: 0, animated }),
  );
  useEffect(
    () =>
      feed.store.subscribe((now, before) => {
        const [newest] = now.messages;
        const isNew =
          newest?.clientMessageId !== before.messages[0]?.clientMessageId;
        const isAtEnd = !now.hasNewer && !before.hasNewer;
        if (!newest || !isNew || !isAtEnd || now.part !== before.part) return;
        const isClose = offset.current > 0 && offset.current < READING_ALONG;
        if (isClose || newest.senderId === ownUserId)
          requestAnimationFrame(() => scrollToNewest(false));
      }),
    [feed, ownUserId, scrollToNewest],
  );

  return {
    part,
    /** The message that was looked for, for a moment. */
    found,
    bringIntoView,
    isFarFromNewest: isScrolledFar || hasNewer,
    goToNewest: () => {
      if (hasNewer) void feed.goToEnd();
      else scrollToNewest(true);
    },
    loadNewer: useStableCallback(() => {
      if (target.current) return;
      // A browser keeps the place of everything but the very first row.
      if (hasNewer && offset.current === 0)
        list.current?.scrollToOffset({ offset: 1, animated: false });
      void feed.loadNewer();
    }),
    onScroll: useStableCallback(
      ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
        offset.current = nativeEvent.contentOffset.y;
        setIsScrolledFar(offset.current > FAR_FROM_NEWEST);
      },
    ),
    onScrollToIndexFailed,
    whileContentGrows: hasNewer ? KEEP_PLACE : KEEP_PLACE_OR_FOLLOW,
  };
}
