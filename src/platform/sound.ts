/*
 * Plays through expo-audio and copies the player's status reports into a store, from which callers
 * read state and hear of changes. Commands go straight to the player, and their effect comes back
 * with a report.
 */
import { createAudioPlayer } from 'expo-audio';
import { createStore } from 'zustand/vanilla';

import { type PlayState, STILL } from './playable';
import type { SoundDoor } from './sound.types';

const REPORT_MS = 100;

export const sound: SoundDoor = {
  open(address) {
    const player = createAudioPlayer(address, { updateInterval: REPORT_MS });
    const store = createStore<PlayState>()(() => STILL);
    player.addListener('playbackStatusUpdate', (status) => {
      const { playing, currentTime, duration } = status;
      store.setState({ isPlaying: playing, position: currentTime, duration });
      // Otherwise it would go on by itself after a jump back.
      if (status.didJustFinish) player.pause();
    });
    return {
      state: store.getState,
      onChange: store.subscribe,
      onEnd(listener) {
        const subscription = player.addListener(
          'playbackStatusUpdate',
          ({ didJustFinish }) => didJustFinish && listener(),
        );
        return () => subscription.remove();
      },
      play: () => player.play(),
      pause: () => player.pause(),
      seekTo(position) {
        void player.seekTo(position).catch(() => undefined);
        // Set at once, without waiting for the next report, so that what shows the position
        // doesn't lag behind the jump. A jump that fails is corrected by the next report.
        store.setState({ position });
      },
      setSpeed: (speed) => player.setPlaybackRate(speed),
      close() {
        player.pause();
        player.remove();
        // Comes last, since pausing and removing still need the native player.
        player.release();
      },
    };
  },
};
