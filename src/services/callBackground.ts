import { appState } from '../platform/appState';
import { callDevice } from '../platform/callDevice';
import { keyValueStore } from '../platform/keyValueStore';
import { withAppLockHeld } from './appLockHold';
import { takeTurnToAsk } from './turnToAsk';

/** Belongs to the phone, like what is asked for. */
const ASKED_AT_KEY = 'ovu_call_readiness_asked_at_v2';
/** A screen of the system that hasn't come by then lies beside the application. */
const LEAVING_MS = 2_500;
const SETTLING_MS = 400;

/** False when the person was asked lately how calls may reach them. */
export const takeTurnToAskAboutCalls = () => takeTurnToAsk(ASKED_AT_KEY, false);

/** Once the person has come back from a screen of the system that opens now. */
export function backInApp(): Promise<void> {
  return new Promise((resolve) => {
    let hasLeft = false;
    const settle = () => {
      stop();
      setTimeout(resolve, SETTLING_MS);
    };
    const stays = setTimeout(settle, LEAVING_MS);
    const stop = appState.onChange((visibility) => {
      if (visibility === 'active') {
        if (hasLeft) settle();
      } else {
        hasLeft = true;
        clearTimeout(stays);
      }
    });
  });
}

/** While the phone saves power, it may put the application to sleep. */
export const callsNeedBackground = (): boolean =>
  !callDevice.isIgnoringBatteryOptimizations();

export async function askForBackground(): Promise<void> {
  await withAppLockHeld(async () => {
    if (callDevice.requestIgnoreBatteryOptimizations()) await backInApp();
  });
}

/** For whoever has just agreed to calls. */
export async function allowBackgroundForCalls(): Promise<void> {
  if (!callsNeedBackground()) return;
  try {
    keyValueStore.setItem(ASKED_AT_KEY, String(Date.now()));
  } catch {
    // Asked once too often is better than never.
  }
  await askForBackground();
}
