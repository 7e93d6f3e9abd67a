import { createAudioPlayer } from 'expo-audio';

import type { OpenRingtone } from './ringtone.types';

export const openRingtone: OpenRingtone = () => {
  const player = createAudioPlayer(require('../../assets/sounds/ringtone.wav'));
  player.loop = true;
  return {
    playAsync: async () => player.play(),
    close() {
      player.pause();
      player.remove();
      player.release();
    },
  };
};
