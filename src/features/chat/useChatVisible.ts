import { useIsFocused } from 'expo-router';
import { useSyncExternalStore } from 'react';

import { isAppInFront, onAppInFront } from './visibleChat';

/** True while the screen of the chat that asks can be seen. */
export function useChatVisible(): boolean {
  const isActive = useSyncExternalStore(onAppInFront, isAppInFront);
  return useIsFocused() && isActive;
}
