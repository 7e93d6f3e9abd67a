import { useRef } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import type { TypingState } from '../../../services/ownTyping';

/** The others stop believing it after six seconds. */
const EVERY_MS = 3_000;

/** Tells of writing now and then, not with every letter. */
export function useTypingSignal(send: (state: TypingState) => void) {
  const lastAt = useRef(0);
  return useStableCallback((text: string) => {
    if (Date.now() - lastAt.current <= EVERY_MS) return;
    lastAt.current = Date.now();
    send(text === '' ? 'idle' : 'typing');
  });
}
