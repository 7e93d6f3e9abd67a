import { useFocusEffect } from 'expo-router/react-navigation';
import { use, useCallback } from 'react';

import { onBackButton } from '../platform/backButton';
import { LeavingContext } from './Lingering';
import { useStableCallback } from './useStableCallback';

/** While the screen is in front, Back does this instead of leaving it. */
export function useBackButton(handle: () => void, isWanted = true): void {
  const isActive = !use(LeavingContext) && isWanted;
  const handleNow = useStableCallback(handle);
  useFocusEffect(
    useCallback(
      () => (isActive ? onBackButton(handleNow) : undefined),
      [isActive, handleNow],
    ),
  );
}
