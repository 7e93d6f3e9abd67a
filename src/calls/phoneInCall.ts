import { appState } from '../platform/appState';
import { callDevice } from '../platform/callDevice';
import type { OngoingCall } from '../platform/callDevice.types';
import { holdPage } from '../platform/pageHold';
import type { Call } from './callState';
import { useCallStore } from './callStore';
import {
  hideIncomingCall,
  ringingCall,
  showIncomingCall,
} from './incomingNotification';
import { useRoomStore } from './rooms/roomStore';
import { startRinging, stopRinging } from './ringTone';

/** Over whatever the person does just now. */
export function ringFor(call: Call): void {
  if (appState.current() === 'active') hideIncomingCall();
  else if (showIncomingCall(ringingCall(call))) return;
  void startRinging('incoming');
}

export function hush(): void {
  stopRinging();
  hideIncomingCall();
}

let letPageGo: (() => void) | null = null;

/** Phones end a microphone in the background unless they know of the call. */
function hold(call: OngoingCall): void {
  letPageGo ??= holdPage();
  callDevice.setOngoingCall(call);
}

function letGo(): void {
  letPageGo?.();
  letPageGo = null;
  callDevice.setOngoingCall(null);
  callDevice.setPipEnabled(false);
}

/** Once microphone or camera is open, and again when the camera comes later. */
export const keepAlive = ({ peer }: Pick<Call, 'peer'>): void =>
  hold({
    conversationId: peer.conversationId,
    callerName: peer.displayName,
    isVideo: useCallStore.getState().callType === 'video',
  });

/** The same for the group call that this phone is in. */
export function keepRoomAlive(): void {
  const { roomId, conversationId, title, callType } = useRoomStore.getState();
  if (roomId === null) return;
  hold({
    roomId,
    conversationId: conversationId ?? '',
    callerName: title,
    isVideo: callType === 'video',
  });
}

/** As it was before the call, which may have rung during a group call. */
export function restPhone(): void {
  hush();
  if (useRoomStore.getState().status !== 'idle') return;
  letGo();
  callDevice.setShowOverLockScreen(false);
}

/** After a group call. Somebody who calls meanwhile goes on ringing. */
export function restAfterRoom(): void {
  letGo();
  if (useCallStore.getState().status === 'idle')
    callDevice.setShowOverLockScreen(false);
}
