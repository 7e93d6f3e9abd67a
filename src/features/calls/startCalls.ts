import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
import { followMissedCalls } from '../../calls/missedCalls';
import { useRoomStore } from '../../calls/rooms/roomStore';
import { setCallScreens } from '../../calls/showCall';
import { watchCallActivity } from '../../services/callActivity';
import { lockIfDue } from '../security/appLock';
import { followLock, openCallScreen } from './callScreens';

watchCallActivity(
  () =>
    useCallStore.getState().status !== 'idle' ||
    useRoomStore.getState().status !== 'idle',
);

/** Calls come and go from here on, until the returned function is called. */
export function startCalls(userId: string): () => void {
  setCallScreens(openCallScreen);
  const stops = [
    followMissedCalls(),
    followLock(),
    // A lock that was due when the call came stays.
    useCallStore.subscribe(({ status }, { status: before }) => {
      if (before === 'idle' && status !== 'idle') lockIfDue();
    }),
  ];
  CallManager.init(userId);
  return () => {
    stops.forEach((stop) => stop());
    CallManager.teardown();
    setCallScreens(null);
  };
}
