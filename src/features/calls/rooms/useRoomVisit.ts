import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useState } from 'react';

import { RoomManager } from '../../../calls/rooms/RoomManager';
import { useRoomStore } from '../../../calls/rooms/roomStore';
import { useAppLockState } from '../../../store/appLockState';
import { leaveCallScreen } from '../callScreens';

/**
 * Joins the room that the screen's address names, once and quietly: whoever chose to
 * join in the application is in it by now. When the call is over the screen closes,
 * as soon as it is in front.
 */
export function useRoomVisit(address?: string) {
  const isIn = useRoomStore(
    ({ status, roomId }) => status !== 'idle' && roomId === (address ?? roomId),
  );
  const failure = useRoomStore(({ failure: last }) =>
    last?.roomId === (address ?? last?.roomId) ? last?.message : undefined,
  );
  const isLocked = useAppLockState(({ locked }) => locked);
  const [hasBegun, setHasBegun] = useState(address === undefined);
  if (!hasBegun && (isIn || failure !== undefined)) setHasBegun(true);
  const isOver = hasBegun && !isIn && failure === undefined;

  useEffect(() => {
    if (address !== undefined && !hasBegun && !isLocked)
      RoomManager.join(address, { isQuiet: true });
  }, [address, hasBegun, isLocked]);

  useFocusEffect(
    useCallback(() => {
      if (isOver) leaveCallScreen();
    }, [isOver]),
  );

  // Whoever comes again tries again.
  useEffect(
    () => () => {
      const { failure: last, patch } = useRoomStore.getState();
      if (last?.roomId === (address ?? last?.roomId)) patch({ failure: null });
    },
    [address],
  );

  return { failure, isOver };
}
