import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
import { followMissedCalls } from '../../calls/missedCalls';
import { useRoomStore } from '../../calls/rooms/roomStore';
import { setCallScreens } from '../../calls/showCall';
import { watchCallActivity } from '../../services/callActivity';
import { openCallScreen } from './callScreens';

watchCallActivity(
  () =>
    useCallStore.getState().status !== 'idle' ||
    useRoomStore.getState().status !== 'idle',
);

/** Calls come and go from here on, until the returned function is called. */
export function startCalls(userId: string): () => void {
  setCallScreens(openCallScreen);
  CallManager.init(userId);
  const stopCounting = followMissedCalls();
  return () => {
    stopCounting();
    CallManager.teardown();
    setCallScreens(null);
  };
}
