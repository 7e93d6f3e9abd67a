import type { OpenVideo, VideoDoor, VideoState } from './video.types';

type ElementVideo = OpenVideo & { element: HTMLVideoElement };

const CHANGES = [
  'play',
  'pause',
  'ended',
  'volumechange',
  'timeupdate',
  'seeked',
  'durationchange',
];

function stateOf(element: HTMLVideoElement): VideoState {
  const { paused, ended, muted, currentTime, duration } = element;
  return {
    isPlaying: !paused && !ended,
    isMuted: muted,
    position: currentTime,
    // What a browser has recorded itself may not tell.
    duration: Number.isFinite(duration) ? duration : 0,
  };
}

function open(address: string): ElementVideo {
  const element = document.createElement('video');
  element.playsInline = true;
  element.src = address;
  Object.assign(element.style, {
    position: 'absolute',
    inset: '0',
    width: '100%',
    height: '100%',
    objectFit: 'contain',
  });
  let state = stateOf(element);
  const listeners = new Set<() => void>();
  for (const name of CHANGES)
    element.addEventListener(name, () => {
      state = stateOf(element);
      for (const listener of listeners) listener();
    });
  // Each new moment would end the search for the one before: a finger that moves
  // on would see nothing.
  let next: number | null = null;
  element.addEventListener('seeked', () => {
    if (next !== null) element.currentTime = next;
    next = null;
  });
  return {
    element,
    state: () => state,
    onChange(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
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
    setMuted(isMuted) {
      element.muted = isMuted;
    },
    // Otherwise the sound goes on until the browser clears up.
    close: () => element.pause(),
  };
}

export const video: VideoDoor<ElementVideo> = {
  open,
  View: ({ video: { element } }) => (
    <div
      ref={(frame) => {
        frame?.append(element);
      }}
      style={{ position: 'absolute', inset: 0 }}
    />
  ),
};
