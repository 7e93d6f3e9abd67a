import type { OpenRingtone } from './ringtone.types';

export const openRingtone: OpenRingtone = () => {
  const element = new Audio(require('../../assets/sounds/ringtone.wav'));
  element.loop = true;
  return {
    playAsync: () => element.play(),
    close: () => element.pause(),
  };
};
