import { useIsFocused } from 'expo-router';
import { useSyncExternalStore } from 'react';

import { appState } from '../../platform/appState';
import { focusedConversation } from './openConversation';

const isAppInFront = () => appState.current() === 'active';

/** The chat that a person is looking at right now. */
export const getVisibleConversation = (): string | null =>
  isAppInFront() ? focusedConversation() : null;

/** True while the screen of the chat that asks can be seen. */
export function useChatVisible(): boolean {
  const isActive = useSyncExternalStore(appState.onChange, isAppInFront);
  return useIsFocused() && isActive;
}
