import { useIsFocused } from 'expo-router';
import { useSyncExternalStore } from 'react';

import { isAppInFront, onAppInFront } from '../services/visibleChat';

/** True while the screen that asks can be seen. */
export function useScreenVisible(): boolean {
  const isActive = useSyncExternalStore(onAppInFront, isAppInFront);
  return useIsFocused() && isActive;
}
