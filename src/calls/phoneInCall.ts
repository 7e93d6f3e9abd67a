import { appState } from '../platform/appState';
import { callDevice } from '../platform/callDevice';
import { holdPage } from '../platform/pageHold';
import type { Call } from './callState';
import { useCallStore } from './callStore';
import {
  hideIncomingCall,
  ringingCall,
  showIncomingCall,
} from './incomingNotification';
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
export function keepAlive({ peer }: Pick<Call, 'peer'>): void {
  letPageGo ??= holdPage();
  callDevice.setOngoingCall({
    conversationId: peer.conversationId,
    callerName: peer.displayName,
    isVideo: useCallStore.getState().callType === 'video',
  });
}

/** As it was before the call. */
export function restPhone(): void {
  hush();
  letPageGo?.();
  letPageGo = null;
  callDevice.setOngoingCall(null);
  callDevice.setPipEnabled(false);
  callDevice.setShowOverLockScreen(false);
}
