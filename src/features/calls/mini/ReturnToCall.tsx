import { useCallStore } from '../../../calls/callStore';
import { RoomPill } from '../rooms/RoomPill';
import { ReturnToCallBar } from './ReturnToCallBar';

/** Leads back to the call that goes on or rings, from wherever the person is. */
export function ReturnToCall() {
  const peer = useCallStore((call) => call.peer);
  return peer ? <ReturnToCallBar peer={peer} /> : <RoomPill />;
}
