import { t } from '../../i18n';
import { answerOf } from '../../services/serverAnswer';
import { supabase } from '../../services/supabase';
import { name, nullable, oneOf, rowShape, text } from '../../utils/rowShape';
import type { CallType } from '../callStore';
import type { Room } from './roomStore';

const roomRow = rowShape('room', {
  id: text,
  call_type: oneOf('audio', 'video'),
  title: name,
  conversation_id: nullable(text),
});

/** Null when there is none. */
function readRoom(data: unknown): Room | null {
  const row = roomRow.read(data);
  return (
    row && {
      roomId: row.id,
      callType: row.call_type,
      title: row.title,
      conversationId: row.conversation_id,
    }
  );
}

type NewRoom = {
  /** Null for one that people join by its link. */
  conversationId: string | null;
  callType: CallType;
  title: string;
};

/** In a chat whose members talk already, it is the room in which they do. */
export async function createRoom(wanted: NewRoom): Promise<Room> {
  const answer = await supabase.rpc('create_call_room', {
    target_conversation_id: wanted.conversationId,
    target_call_type: wanted.callType,
    room_title: wanted.title,
  });
  const room = readRoom(answerOf(answer));
  if (!room) throw new Error(t('roomNotice', 'notStarted'));
  return room;
}

/** Null when it has ended, or there never was one. */
export async function findRoom(roomId: string): Promise<Room | null> {
  const answer = await supabase.rpc('get_call_room', { room_id: roomId });
  return readRoom(answerOf(answer));
}

/** Says that somebody is there: a room in a chat ends soon after the last word. */
export async function keepRoom(roomId: string): Promise<void> {
  answerOf(await supabase.rpc('keep_call_room', { target_room: roomId }));
}

/** Nobody is there any more. Its ring stops everywhere. */
export async function endRoom(roomId: string): Promise<void> {
  answerOf(await supabase.rpc('end_call_room', { target_room: roomId }));
}

/** Everybody in the room's chat, or people who may be in none with anybody there. */
type Invited = { conversationId: string } | { people: string[] };

/** Rings also where the application is closed. */
export async function inviteToRoom(
  roomId: string,
  invited: Invited,
): Promise<void> {
  supabase.functions
    .invoke('push-notify', { body: { kind: 'group_call', roomId, ...invited } })
    .catch(() => undefined);
  const answer = await supabase.rpc('invite_to_call_room', {
    target_room: roomId,
    people: 'people' in invited ? invited.people : null,
  });
  answerOf(answer);
}
