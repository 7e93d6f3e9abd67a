import { reloadNote } from '../../platform/reloadNote';
import { signedInUserId } from '../../services/signedInUser';
import { flag, type Row, rowShape, text } from '../../utils/rowShape';
import { joinedRoomId, useRoomStore } from './roomStore';

const noteShape = rowShape('note about a call', {
  userId: text,
  roomId: text,
  isMuted: flag,
  isCameraOn: flag,
});
type Note = Row<typeof noteShape>;

/** For whoever loads the page anew, when it goes. */
export function noteForReload(): void {
  const room = useRoomStore.getState();
  const roomId = joinedRoomId(room);
  const userId = signedInUserId();
  if (roomId === null || userId === null) return reloadNote.leave(null);
  const { isMuted, isCameraOn } = room;
  const note: Note = { userId, roomId, isMuted, isCameraOn };
  reloadNote.leave(JSON.stringify(note));
}

/** Once. Null unless this person was in a call on this very page a moment ago. */
export function takeBeforeReload(): Note | null {
  const kept = reloadNote.take();
  const note = kept === null ? null : noteShape.read(JSON.parse(kept));
  return note?.userId === signedInUserId() ? note : null;
}
