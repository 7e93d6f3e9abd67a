import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

import { useChatTextScale } from '../../../theme/appearanceStore';
import { LINE_HEIGHT } from './MessageField';

/** A wider field has room enough for its lines. */
const NARROW = 240;

/**
 * True when a long text has made a narrow field so tall that two buttons beside it
 * can stand above each other. The field is wider then, and its text needs fewer
 * lines: they go back beside each other only when one is left.
 */
export function useRoomAbove(padding: number) {
  const line = LINE_HEIGHT * useChatTextScale();
  const [isThere, setIsThere] = useState(false);
  function onLayout({ nativeEvent }: LayoutChangeEvent): void {
    const { width, height } = nativeEvent.layout;
    const lines = Math.round((height - padding) / line);
    setIsThere((was) => (was ? lines > 1 : lines > 2 && width < NARROW));
  }
  return { isThere, onLayout };
}
