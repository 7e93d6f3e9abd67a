import { secureStore } from '../platform/secureStore';
import { useAppLockState } from '../store/appLockState';
import { clearAppLockPin } from './pinStore';

/** Of the phone: it holds for every account that the phone has. */
const ENABLED_KEY = 'ovu_wendral_app_lock_enabled';

/** Whoever was away for this long is asked again. */
export const APP_LOCK_AFTER_MS = 60_000;

export const isAppLockEnabled = async (): Promise<boolean> =>
  (await secureStore.getItemAsync(ENABLED_KEY)) === 'true';

/** There must be a PIN before it is switched on. */
export async function setAppLockEnabled(isOn: boolean): Promise<void> {
  await secureStore.setItemAsync(ENABLED_KEY, String(isOn));
  useAppLockState.setState({ isOn });
}

export async function disableAppLock(): Promise<void> {
  await setAppLockEnabled(false);
  await clearAppLockPin();
}
