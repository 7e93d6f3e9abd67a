import { useIsFocused } from 'expo-router';
import { useSyncExternalStore } from 'react';

import { appState } from '../../platform/appState';
import { isAppInFront } from './visibleChat';

/** True while the screen of the chat that asks can be seen. */
export function useChatVisible(): boolean {
  const isActive = useSyncExternalStore(appState.onChange, isAppInFront);
  return useIsFocused() && isActive;
}
