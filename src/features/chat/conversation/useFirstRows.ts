import { useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { useStore } from 'zustand';

import { usePaneWidth } from '../../../components/splitView';
import { useChatTextScale } from '../../../theme/appearanceStore';
import { NEWER_PAGE } from '../openChat/chatPart';
import type { MessageFeed } from '../openChat/messageFeed';
import { rowsBeside, rowsToFill } from '../openChat/rowsToFill';
import { heightsIn } from './rowHeights';

/** How many rows are drawn before a part of the chat is seen. They stay drawn. */
export function useFirstRows({ store }: MessageFeed, part: number): number {
  const width = usePaneWidth();
  const { height, fontScale } = useWindowDimensions();
  const textScale = useChatTextScale();
  const newerRead = useStore(store, (state) => state.newerRead);
  const [rowsOnScreen] = useState(() =>
    rowsToFill(store.getState(), {
      width,
      height,
      drawn: heightsIn(`${width} ${fontScale} ${textScale}`),
    }),
  );
  if (part === 0) return rowsOnScreen;
  const rowsAround = 2 * rowsBeside(height) + 1;
  // Also those in view when newer ones push them back.
  return rowsAround + Math.min(newerRead, rowsAround + NEWER_PAGE);
}
