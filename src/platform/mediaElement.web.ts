import { createStore } from 'zustand/vanilla';

import type { Playable, PlayState } from './playable';

const CHANGES = [
  'play',
  'pause',
  'ended',
  'volumechange',
  'timeupdate',
  'seeked',
  'durationchange',
  'error',
];

export const playStateOf = (element: HTMLMediaElement): PlayState => ({
  // One that can't be played counts as not paused.
  isPlaying: !element.paused && !element.ended && !element.error,
  position: element.currentTime,
  // What a browser has recorded itself may not tell.
  duration: Number.isFinite(element.duration) ? element.duration : 0,
});

/** An audio or video element. `stateOf` reads what is to be known of it. */
export function playable<State extends PlayState>(
  element: HTMLMediaElement,
  stateOf: () => State,
): Playable<State> & { update: () => void } {
  const store = createStore<State>()(stateOf);
  const update = () => store.setState(stateOf());
  for (const name of CHANGES) element.addEventListener(name, update);
  // Each new moment would end the search for the one before: a finger that moves
  // on would see nothing.
  let next: number | null = null;
  element.addEventListener('seeked', () => {
    if (next !== null) element.currentTime = next;
    next = null;
  });
  return {
    update,
    state: store.getState,
    onChange: store.subscribe,
    onEnd(listener) {
      element.addEventListener('ended', listener);
      return () => element.removeEventListener('ended', listener);
    },
    // Not allowed, or closed before it began: its state says that it stands.
    play: () => void element.play().catch(() => undefined),
    pause: () => element.pause(),
    seekTo(position) {
      if (element.seeking) next = position;
      else element.currentTime = position;
    },
    // Otherwise the sound goes on until the browser clears up.
    close: () => element.pause(),
  };
}
