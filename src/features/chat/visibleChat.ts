import { appState } from '../../platform/appState';

let focused: string | null = null;

/** The chat whose screen is in front. */
export const focusedConversation = (): string | null => focused;

/** Returns what the screen calls when it no longer is. */
export function setFocusedConversation(conversationId: string): () => void {
  focused = conversationId;
  return () => {
    if (focused === conversationId) focused = null;
  };
}

export const isAppInFront = () => appState.current() === 'active';

/** The chat that a person is looking at right now. */
export const getVisibleConversation = (): string | null =>
  isAppInFront() ? focused : null;
