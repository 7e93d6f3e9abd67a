/*
 * Keeps the state of a sound in a store without playing anything. Every opened sound also lands in
 * `openedSounds`, where a test finds it, moves it on with `reach` and finishes it with `end`.
 */
import { createStore } from 'zustand/vanilla';

import { type PlayState, STILL } from './playable';
import type { OpenSound, SoundDoor } from './sound.types';

type TestSound = OpenSound & {
  address: string;
  speed: number;
  isClosed: boolean;
  /** For tests: it has played up to here. */
  reach(position: number): void;
  end(): void;
};

/** For tests: all that were opened, the newest last. */
export const openedSounds: TestSound[] = [];

/** Nothing is heard, and only tests make time pass. */
export const sound: SoundDoor = {
  open(address) {
    const store = createStore<PlayState>()(() => STILL);
    const pause = () => store.setState({ isPlaying: false });
    const moveTo = (position: number) => store.setState({ position });
    const endListeners = new Set<() => void>();
    const opened: TestSound = {
      address,
      speed: 1,
      isClosed: false,
      state: store.getState,
      onChange: store.subscribe,
      onEnd(listener) {
        // A set: a listener added twice is called once, and one removal is enough.
        endListeners.add(listener);
        return () => void endListeners.delete(listener);
      },
      play: () => store.setState({ isPlaying: true }),
      pause,
      seekTo: moveTo,
      setSpeed(speed) {
        // Written to the object in the list, so that tests see the new speed there.
        opened.speed = speed;
      },
      close() {
        pause();
        opened.isClosed = true;
      },
      reach: moveTo,
      end() {
        // Pauses first, so that a listener which plays again isn't stopped afterwards.
        pause();
        for (const listener of endListeners) listener();
      },
    };
    openedSounds.push(opened);
    return opened;
  },
};
