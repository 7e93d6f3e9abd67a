import { holdScreenshotBlock } from '../../components/useScreenshotBlock';
import { appState } from '../../platform/appState';
import { isAppLockEnabled } from './appLockService';

/**
 * The phone's list of open applications shows a picture of each. With the lock on,
 * nobody reads a chat there. Returns what ends it.
 */
export function hideWhileAway(): () => void {
  let letGo: (() => void) | null = null;
  let isAway = false;

  function follow(): void {
    isAway = appState.current() !== 'active';
    if (isAway) return void hide();
    letGo?.();
    letGo = null;
  }
  async function hide(): Promise<void> {
    const isLockOn = await isAppLockEnabled().catch(() => true);
    if (isLockOn && isAway) letGo ??= holdScreenshotBlock();
  }
  const stop = appState.onChange(follow);
  return () => {
    stop();
    isAway = false;
    letGo?.();
  };
}
