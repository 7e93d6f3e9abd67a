import { type RefObject, useLayoutEffect, useState } from 'react';
import type { TextInput } from 'react-native';

import { useStableCallback } from '../../../components/useStableCallback';
import { useChatTextScale } from '../../../theme/appearanceStore';
import { LINE_HEIGHT } from '../writing/MessageField';

/** A wider field has room enough for its lines. */
const NARROW = 240;

type Field = { ref: RefObject<TextInput | null>; text: string };

/**
 * True when a long text has made a narrow field so tall that two buttons beside it
 * can stand above each other. The field is wider then, and its text needs fewer
 * lines: they go back beside each other only when one is left.
 */
export function useRoomAbove({ ref, text }: Field, padding: number) {
  const line = LINE_HEIGHT * useChatTextScale();
  const [isThere, setIsThere] = useState(false);
  const look = useStableCallback(() => {
    // Nothing to look at: a chat that opens needn't be laid out for it at once.
    if (!text) return setIsThere(false);
    const room = ref.current?.getBoundingClientRect();
    if (!room) return;
    const lines = Math.round((room.height - padding) / line);
    setIsThere((was) => (was ? lines > 1 : lines > 2 && room.width < NARROW));
  });
  // Before anybody sees a text at its former width.
  useLayoutEffect(look, [look, text]);
  return { isThere, onLayout: look };
}
