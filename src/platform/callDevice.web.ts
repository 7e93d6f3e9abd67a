import type { CallDevice } from './callDevice.types';
import { closeCamera } from './webcam.web';

const nothing = { remove: () => undefined };

/** A browser has none of it: the page does what it can by itself. */
export const callDevice: CallDevice = {
  setCallAudio: () => false,
  isHeadsetConnected: () => false,
  setCallScreenAwake: () => false,
  startIncomingRing() {
    // Nobody would see who calls.
    closeCamera();
    return false;
  },
  startRingback: () => false,
  stopNativeRinging: () => undefined,
  setAccounts: () => undefined,
  setAppForeground: () => undefined,
  setOngoingCall: () => undefined,
  showIncomingCallNotification: () => false,
  waitToRingAsync: async () => false,
  cancelIncomingCallNotification: () => undefined,
  isOwnLink: () => false,
  addCallCancelListener: () => nothing,
  setShowOverLockScreen: () => undefined,
  canUseFullScreenIntent: () => true,
  openFullScreenIntentSettings: () => false,
  isIgnoringBatteryOptimizations: () => true,
  requestIgnoreBatteryOptimizations: () => false,
  isPipSupported: () => false,
  setPipEnabled: () => undefined,
  stayLarge: () => undefined,
  enterPip: () => false,
  isInPip: () => false,
  addPipListener: () => nothing,
};
