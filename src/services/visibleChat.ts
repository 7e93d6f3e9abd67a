import { appState } from '../platform/appState';
import { isAppLocked, useAppLockState } from '../store/appLockState';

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

/** Below the lock nobody sees anything. */
export const isAppInFront = () =>
  appState.current() === 'active' && !isAppLocked();

/** Tells when that may have changed. Returns what ends it. */
export function onAppInFront(listener: () => void): () => void {
  const stops = [
    appState.onChange(listener),
    useAppLockState.subscribe(listener),
  ];
  return () => stops.forEach((stop) => stop());
}

/** The chat that a person is looking at right now. */
export const getVisibleConversation = (): string | null =>
  isAppInFront() ? focused : null;
