import { useCallStore } from '../../../calls/callStore';
import { joinedRoomId, useRoomStore } from '../../../calls/rooms/roomStore';
import { RoomPill } from '../rooms/RoomPill';
import { ReturnToCallBar } from './ReturnToCallBar';

/** Whoever left a call for the lock gets back to it without the PIN. */
export function CallOnLock() {
  const roomId = useRoomStore(joinedRoomId);
  const peer = useCallStore((call) => call.peer);
  if (peer) return <ReturnToCallBar isOnLock peer={peer} />;
  return roomId && <RoomPill isOnLock roomId={roomId} />;
}
