/*
 * Plays through an audio element and, only while it plays, asks for its state every 100 ms.
 */
import { playable, playStateOf } from './mediaElement.web';
import type { SoundDoor } from './sound.types';

/** The browser's own reports are too rare for what moves with the sound. */
const REPORT_MS = 100;

export const sound: SoundDoor = {
  open(address) {
    const element = new Audio(address);
    const opened = playable(element, () => playStateOf(element));
    let timer: ReturnType<typeof setInterval> | undefined;
    // `??=` keeps to one timer however many changes arrive while playing; clearing without a timer
    // does nothing.
    opened.onChange(() => {
      if (!opened.state().isPlaying) {
        clearInterval(timer);
        timer = undefined;
      } else timer ??= setInterval(opened.update, REPORT_MS);
    });
    return {
      ...opened,
      setSpeed(speed) {
        element.playbackRate = speed;
      },
    };
  },
};
