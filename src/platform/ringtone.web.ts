import type { OpenRingtone } from './ringtone.types';

/** A page makes no sound before somebody has touched it. */
const TOUCHES = ['pointerup', 'keydown'];

export const openRingtone: OpenRingtone = () => {
  const element = new Audio(require('../../assets/sounds/ringtone.wav'));
  element.loop = true;
  const closed = new AbortController();
  const play = () => element.play();
  return {
    async playAsync() {
      try {
        await play();
      } catch (error) {
        if ((error as Error).name !== 'NotAllowedError') throw error;
        // Unless it has stopped by then, which the tap itself may do.
        const tryAgain = () => void play().catch(() => undefined);
        for (const touch of TOUCHES)
          document.addEventListener(touch, tryAgain, {
            signal: closed.signal,
            once: true,
          });
      }
    },
    close() {
      closed.abort();
      element.pause();
    },
  };
};
