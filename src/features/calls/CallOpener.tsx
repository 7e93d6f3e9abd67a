import { useEffect } from 'react';

import { RoomManager } from '../../calls/rooms/RoomManager';
import { setCallScreens } from '../../calls/showCall';
import { useAppLockState } from '../../store/appLockState';
import { followLock, openCallScreen } from './callScreens';

/** Shows calls while there are screens, also one that came before them. */
export function CallOpener() {
  useEffect(() => {
    setCallScreens(openCallScreen);
    const stopFollowing = followLock();
    openCallScreen();
    return () => {
      stopFollowing();
      setCallScreens(null);
    };
  }, []);

  const isLocked = useAppLockState(({ locked }) => locked);
  useEffect(() => {
    if (!isLocked) RoomManager.comeBack();
  }, [isLocked]);
  return null;
}
