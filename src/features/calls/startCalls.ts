import { isAnyCallOn } from '../../calls/anyCall';
import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
import { followMissedCalls } from '../../calls/missedCalls';
import { followRoomInvites } from '../../calls/rooms/roomInvitations';
import { startCallScreenAwake } from '../../calls/screenAwake';
import { watchCallActivity } from '../../services/callActivity';
import { useKnownBlocks } from '../people/blockService';
import { lockIfDue } from '../security/appLock';

watchCallActivity({
  isBusy: isAnyCallOn,
  hangUp: () => CallManager.hangUp(),
});

/** Calls come and go from here on, until the returned function is called. */
export function startCalls(userId: string): () => void {
  const stops = [
    followMissedCalls(),
    followRoomInvites(),
    // A lock that was due when the call came stays.
    useCallStore.subscribe(({ status }, { status: before }) => {
      if (before === 'idle' && status !== 'idle') lockIfDue();
    }),
    useKnownBlocks.subscribe((blocks) => {
      const { peer } = useCallStore.getState();
      if (peer && blocks[peer.userId]) CallManager.hangUp();
    }),
  ];
  startCallScreenAwake();
  CallManager.init(userId);
  return () => {
    stops.forEach((stop) => stop());
    CallManager.teardown();
  };
}
