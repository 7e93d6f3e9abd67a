import { useCallStore } from '../../../calls/callStore';
import { RoomPill } from '../rooms/RoomPill';
import { ReturnToCallBar } from './ReturnToCallBar';

/** Whoever left a call for the lock gets back to it without the PIN. */
export function CallOnLock() {
  const peer = useCallStore((call) => call.peer);
  return peer ? (
    <ReturnToCallBar isOnLock peer={peer} />
  ) : (
    <RoomPill isOnLock />
  );
}
