import { playable, playStateOf } from './mediaElement.web';
import type { OpenVideo, VideoDoor } from './video.types';

type ElementVideo = OpenVideo & { element: HTMLVideoElement };

function open(address: string, { orSilent = false } = {}): ElementVideo {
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
  const video = playable(element, () => ({
    ...playStateOf(element),
    isMuted: element.muted,
    hasPicture: element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA,
    hasFailed: element.error !== null,
  }));
  element.addEventListener('loadeddata', video.update);
  return {
    ...video,
    element,
    setMuted(isMuted) {
      const isRefused = orSilent && !navigator.userActivation.hasBeenActive;
      element.muted = isMuted || isRefused;
    },
    setSeeking: () => undefined,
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
