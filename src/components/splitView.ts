import { createContext, useContext } from 'react';
import { useWindowDimensions } from 'react-native';

export const SPLIT_MIN_WIDTH = 600;
export const SPLIT_MIN_SHORT_SIDE = 500;

/** Whether the chat list and an open chat stand side by side. */
export const isSplitLayout = (width: number, height: number): boolean =>
  width >= SPLIT_MIN_WIDTH && Math.min(width, height) >= SPLIT_MIN_SHORT_SIDE;

export const splitListWidth = (width: number): number =>
  Math.round(Math.min(420, Math.max(320, 0.38 * width)));

export const splitChatWidth = (width: number, height: number): number =>
  isSplitLayout(width, height) ? width - splitListWidth(width) : width;

/** Follows a rotation, a fold and a resized window. */
export function useSplitView() {
  const { width, height } = useWindowDimensions();
  const split = isSplitLayout(width, height);
  return {
    split,
    listWidth: split ? splitListWidth(width) : width,
    chatWidth: splitChatWidth(width, height),
  };
}

/** Given by a pane that is narrower than the window. */
export const PaneWidthContext = createContext<number | null>(null);

/** The room that bubbles and previews size themselves by. */
export function usePaneWidth(): number {
  const { width } = useWindowDimensions();
  return useContext(PaneWidthContext) ?? width;
}
