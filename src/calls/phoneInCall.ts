import { appState } from '../platform/appState';
import { callDevice } from '../platform/callDevice';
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

/** The system ends a microphone in the background unless it knows of the call. */
export function keepAlive({ peer }: Call): void {
  callDevice.setOngoingCall({
    conversationId: peer.conversationId,
    callerName: peer.displayName,
    isVideo: useCallStore.getState().callType === 'video',
  });
}

/** As it was before the call. */
export function restPhone(): void {
  hush();
  callDevice.setOngoingCall(null);
  callDevice.setPipEnabled(false);
  callDevice.setShowOverLockScreen(false);
}
