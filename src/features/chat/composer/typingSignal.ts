import type { TypingState } from '../../../services/ownTyping';

/** The others stop believing it after six seconds. */
const EVERY_MS = 3_000;

/**
 * Takes the text after each letter, and tells of writing as it begins and ends, and now
 * and then meanwhile.
 */
export function typingSignal(
  send: (state: TypingState) => void,
): (text: string) => void {
  let said: TypingState = 'idle';
  let saidAt = -Infinity;
  return (text) => {
    const state = text === '' ? 'idle' : 'typing';
    const now = performance.now();
    if (state === said && now - saidAt <= EVERY_MS) return;
    said = state;
    saidAt = now;
    send(state);
  };
}
