import { appState } from '../../platform/appState';

type Listener = (conversationId: string) => void;

let focused: string | null = null;
const listeners = new Set<Listener>();

/** The chat whose screen is in front. */
export const focusedConversation = (): string | null => focused;

/** Returns what the screen calls when it no longer is. */
export function setFocusedConversation(conversationId: string): () => void {
  focused = conversationId;
  for (const listener of listeners) listener(conversationId);
  return () => {
    if (focused === conversationId) focused = null;
  };
}

/** Tells of each chat whose screen comes to the front. Returns what ends it. */
export function onChatFocused(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const isAppInFront = () => appState.current() === 'active';

/** The chat that a person is looking at right now. */
export const getVisibleConversation = (): string | null =>
  isAppInFront() ? focused : null;
