import { useIsFocused } from 'expo-router';
import { useEffect, useSyncExternalStore } from 'react';

import { appState } from '../../platform/appState';

let visible: string | null = null;

/** The chat that a person is looking at right now. */
export const getVisibleConversation = (): string | null => visible;

/** True while this chat's screen is in front of an application in front. */
export function useChatVisible(conversationId: string): boolean {
  const isFocused = useIsFocused();
  const isActive = useSyncExternalStore(
    appState.onChange,
    () => appState.current() === 'active',
  );
  const isVisible = conversationId !== '' && isFocused && isActive;
  useEffect(() => {
    if (!isVisible) return;
    visible = conversationId;
    return () => {
      if (visible === conversationId) visible = null;
    };
  }, [conversationId, isVisible]);
  return isVisible;
}
