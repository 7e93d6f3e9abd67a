import { type CallType, useCallStore } from '../../../calls/callStore';
import { RoomManager } from '../../../calls/rooms/RoomManager';
import { joinedRoomId, useRoomStore } from '../../../calls/rooms/roomStore';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { reasonOf } from '../../../utils/reasonOf';
import { bringToFront, openBelowLock } from '../callScreens';

/** For whoever chose to join in the application. */
export function enterRoom(
  roomId: string,
  { replace = false, isUnseen = false } = {},
): void {
  RoomManager.join(roomId, { isUnseen });
  openRoomScreen(roomId, { replace });
}

/** One that this phone isn't in waits below the lock: anybody may have sent its link. */
export function openRoomScreen(roomId: string, { replace = false } = {}): void {
  const isIn = joinedRoomId(useRoomStore.getState()) === roomId;
  const open = isIn ? bringToFront : openBelowLock;
  open(`/room/${roomId}`, { replace });
}

let isMaking = false;

/** A second tap meanwhile would ring for everybody twice. */
async function enterNew(
  callType: CallType,
  make: () => Promise<string>,
  fallback: string,
) {
  if (isMaking) return;
  // Others would be rung for by somebody who can't come.
  if (useCallStore.getState().status !== 'idle')
    return showToast(t('roomNotice', 'finishCallFirst'), 'error');
  isMaking = true;
  try {
    enterRoom(await make(), { isUnseen: callType === 'audio' });
  } catch (error) {
    showToast(reasonOf(error, fallback), 'error');
  } finally {
    isMaking = false;
  }
}

/** Its link is shared from the call. Never fails. */
export const openNewCallLinkRoom = (callType: CallType = 'video') =>
  enterNew(
    callType,
    () => RoomManager.createLinkRoom(callType),
    t('roomNotice', 'noLink'),
  );

/** Rings for everybody in the chat, unless its call is under way here. Never fails. */
export async function startGroupCall(
  conversationId: string,
  callType: CallType,
  title: string,
): Promise<void> {
  const room = useRoomStore.getState();
  const present = joinedRoomId(room);
  if (present !== null && room.conversationId === conversationId)
    return openRoomScreen(present);
  await enterNew(
    callType,
    () => RoomManager.startGroupCall(conversationId, callType, title),
    t('roomNotice', 'notStarted'),
  );
}
