import { router } from 'expo-router';

import type { CallType } from '../../../calls/callStore';
import { RoomManager } from '../../../calls/rooms/RoomManager';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';

/** For whoever chose to join in the application. */
export function enterRoom(roomId: string, { replace = false } = {}): void {
  RoomManager.join(roomId);
  openRoomScreen(roomId, { replace });
}

/** The room that this phone is in. */
export function openRoomScreen(roomId: string, { replace = false } = {}): void {
  const route = { pathname: '/room/[id]', params: { id: roomId } } as const;
  if (replace) router.replace(route);
  else router.push(route);
}

let isMaking = false;

/** A second tap meanwhile would ring for everybody twice. */
async function enterNew(make: () => Promise<string>, fallback: string) {
  if (isMaking) return;
  isMaking = true;
  try {
    enterRoom(await make());
  } catch (error) {
    const words = error instanceof Error && error.message;
    showToast(words || fallback, 'error');
  } finally {
    isMaking = false;
  }
}

/** Its link is shared from the call. Never fails. */
export const openNewCallLinkRoom = (callType: CallType = 'video') =>
  enterNew(
    () => RoomManager.createLinkRoom(callType),
    t('roomNotice', 'noLink'),
  );

/** Rings for everybody in the chat. Never fails. */
export const startGroupCall = (
  conversationId: string,
  callType: CallType,
  title: string,
) =>
  enterNew(
    () => RoomManager.startGroupCall(conversationId, callType, title),
    t('roomNotice', 'notStarted'),
  );
