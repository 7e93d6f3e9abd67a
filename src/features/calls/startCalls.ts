import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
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
  return () => {
    CallManager.teardown();
    setCallScreens(null);
  };
}
