import { reloadNote } from '../../platform/reloadNote';
import { flag, type Row, rowShape, text } from '../../utils/rowShape';
import { joinedRoomId, useRoomStore } from './roomStore';

const noteShape = rowShape('note about a call', {
  roomId: text,
  isMuted: flag,
  isCameraOn: flag,
});
type Note = Row<typeof noteShape>;

/** For whoever loads the page anew, when it goes. */
export function noteForReload(): void {
  const room = useRoomStore.getState();
  const roomId = joinedRoomId(room);
  if (roomId === null) return reloadNote.leave(null);
  const { isMuted, isCameraOn } = room;
  const note: Note = { roomId, isMuted, isCameraOn };
  reloadNote.leave(JSON.stringify(note));
}

/** Null unless this very page was in the call a moment ago. */
export function readBeforeReload(
  roomId: string,
): Pick<Note, 'isMuted' | 'isCameraOn'> | null {
  const kept = reloadNote.read();
  const note = kept === null ? null : noteShape.read(JSON.parse(kept));
  if (note?.roomId !== roomId) return null;
  const { isMuted, isCameraOn } = note;
  return { isMuted, isCameraOn };
}
