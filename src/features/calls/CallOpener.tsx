import { useEffect } from 'react';

import { setCallScreens } from '../../calls/showCall';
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
  return null;
}
