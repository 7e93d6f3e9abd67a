import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';

import { RoomManager } from '../../../calls/rooms/RoomManager';
import { useRoomStore } from '../../../calls/rooms/roomStore';
import { useAppLockState } from '../../../store/appLockState';
import { leaveCallScreen } from '../callScreens';

type Room = ReturnType<typeof useRoomStore.getState>;

/** Why the person isn't in the room at this address, or in the last one. */
const failureOf = ({ failure }: Room, address = failure?.roomId) =>
  failure?.roomId === address ? failure?.message : undefined;

/**
 * Whoever chose to join in the application is in the room by now. Any page may have
 * opened its address, so others are asked first, and come quietly. When the call is
 * over the screen closes, as soon as it is in front.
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

  // Before anything is drawn: whoever loaded the page anew is asked nothing.
  useLayoutEffect(() => {
    if (!isLocked) RoomManager.comeBack();
  }, [isLocked]);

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
  return {
    failure: isIn ? undefined : failure,
    isOver,
    join:
      address === undefined || hasBegun
        ? null
        : () => RoomManager.join(address, { isQuiet: true }),
  };
}
