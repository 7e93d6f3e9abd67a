import type { FlashListRef } from '@shopify/flash-list';
import { useScrollToTop } from 'expo-router';
import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useEffect, useRef, type RefObject } from 'react';
import type { NativeScrollEvent, NativeSyntheticEvent } from 'react-native';
import { create } from 'zustand';

import type { ConversationPreview } from '../../../database/records';
import { useListViewStore } from './listView';

/** One for all: beside an open chat the list goes on where it was tapped. */
let scrolledTo = 0;
useListViewStore.subscribe(() => {
  scrolledTo = 0;
});

/** About the height of the search field, which stands first. */
const SEARCH = 44;
const useSearchPlace = create(() => ({ isAway: false }));
export const useIsSearchAway = () => useSearchPlace((state) => state.isAway);

function onScroll({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) {
  const isHidden = nativeEvent.layoutMeasurement.height === 0;
  if (isHidden) return;
  scrolledTo = nativeEvent.contentOffset.y;
  const isAway = scrolledTo > SEARCH;
  if (useSearchPlace.getState().isAway !== isAway)
    useSearchPlace.setState({ isAway });
}

/** Keeps the list where the person left it, until they choose other chats. */
export function useListPlace(
  list: RefObject<FlashListRef<ConversationPreview> | null>,
  rowHeight: number,
) {
  const isPlaced = useRef(false);
  const scrollTo = useCallback(
    (offset: number) =>
      list.current?.scrollToOffset({ offset, animated: false }),
    [list],
  );

  useEffect(() => useListViewStore.subscribe(() => scrollTo(0)), [scrollTo]);
  // The tab that is open already leads back to what stands above the chats.
  useScrollToTop(list);
  useFocusEffect(
    useCallback(() => {
      const place = scrolledTo;
      // A browser forgets it while the list is hidden, and then shows the rows a
      // moment after the list.
      queueMicrotask(() => scrollTo(place));
    }, [scrollTo]),
  );

  /** Rows of which less than half is left above don't count. */
  const firstSeen = useCallback(() => {
    const above = list.current?.getFirstItemOffset() ?? 0;
    return Math.max(0, Math.round((scrolledTo - above) / rowHeight));
  }, [list, rowHeight]);

  const onCommitLayoutEffect = useCallback(() => {
    if (isPlaced.current) return;
    isPlaced.current = true;
    scrollTo(scrolledTo);
  }, [scrollTo]);

  return { firstSeen, onScroll, onCommitLayoutEffect };
}
