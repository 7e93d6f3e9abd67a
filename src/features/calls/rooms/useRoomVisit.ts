import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useEffect, useState } from 'react';

import { RoomManager } from '../../../calls/rooms/RoomManager';
import { useRoomStore } from '../../../calls/rooms/roomStore';
import { useAppLockState } from '../../../store/appLockState';
import { leaveCallScreen } from '../callScreens';

type Room = ReturnType<typeof useRoomStore.getState>;

/** Why the person isn't in the room at this address, or in the last one. */
const failureOf = ({ failure }: Room, address = failure?.roomId) =>
  failure?.roomId === address ? failure?.message : undefined;

/**
 * Joins the room that the screen's address names, once and quietly: whoever chose to
 * join in the application is in it by now. When the call is over the screen closes,
 * as soon as it is in front.
 */
export function useRoomVisit(address?: string) {
  const isIn = useRoomStore(
    ({ status, roomId }) => status !== 'idle' && roomId === (address ?? roomId),
  );
  const failure = useRoomStore((room) => failureOf(room, address));
  const isLocked = useAppLockState(({ locked }) => locked);
  const [hasBegun, setHasBegun] = useState(address === undefined);
  if (!hasBegun && (isIn || failure !== undefined)) setHasBegun(true);
  const isOver = hasBegun && !isIn && failure === undefined;

  useEffect(() => {
    if (address === undefined || hasBegun || isLocked) return;
    RoomManager.comeBack();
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
      const room = useRoomStore.getState();
      if (failureOf(room, address) !== undefined) room.patch({ failure: null });
    },
    [address],
  );

  // Another call may have been refused while this one goes on.
  return { failure: isIn ? undefined : failure, isOver };
}
