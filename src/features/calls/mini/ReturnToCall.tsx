import { useCallStore } from '../../../calls/callStore';
import { ReturnToCallBar } from './ReturnToCallBar';
import { RoomPill } from './RoomPill';

/** Leads back to the call that goes on or rings, from wherever the person is. */
export function ReturnToCall() {
  const peer = useCallStore((call) => call.peer);
  return peer ? <ReturnToCallBar peer={peer} /> : <RoomPill />;
}
