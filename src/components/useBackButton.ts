import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback } from 'react';

import { onBackButton } from '../platform/backButton';
import { useStableCallback } from './useStableCallback';

/** While the screen is in front, Back does this instead of leaving it. */
export function useBackButton(handle: () => void, isActive = true): void {
  const handleNow = useStableCallback(handle);
  useFocusEffect(
    useCallback(
      () => (isActive ? onBackButton(handleNow) : undefined),
      [isActive, handleNow],
    ),
  );
}
