import type { KeepAwake } from './keepAwake.types';

/** A browser takes the lock away whenever the page is out of sight. */
export const keepAwake: KeepAwake = () => {
  let lock: WakeLockSentinel | undefined;
  let isOver = false;
  const take = async () => {
    if (document.hidden) return;
    const taken = await navigator.wakeLock?.request('screen');
    if (isOver) await taken?.release();
    else lock = taken;
  };
  const retake = () => void take().catch(() => undefined);
  retake();
  document.addEventListener('visibilitychange', retake);
  return () => {
    isOver = true;
    document.removeEventListener('visibilitychange', retake);
    void lock?.release().catch(() => undefined);
  };
};
