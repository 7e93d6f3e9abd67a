import { isUnanswered, useCallStore } from './callStore';
import { joinedRoomId, useRoomStore } from './rooms/roomStore';

/** Whether other screens lead back to a call by a pill. A video call has a picture. */
export function useIsCallInPill(): boolean {
  const hasPeer = useCallStore(({ peer }) => peer !== null);
  const isVideoOn = useCallStore(
    (call) => call.callType === 'video' && !isUnanswered(call),
  );
  const hasRoom = useRoomStore(
    (room) => joinedRoomId(room) !== null || room.invite !== null,
  );
  return hasPeer ? !isVideoOn : hasRoom;
}
