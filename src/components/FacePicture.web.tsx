import type { Face } from '../services/faces';
import { fadeIn, filling } from './fillingPicture.web';

const FADE_MS = 120;

const faded = new WeakSet<HTMLImageElement>();

/** Once: a screen that was covered hands over all its pictures anew. */
function fadeInNew(image: HTMLImageElement | null): void {
  if (!image || faded.has(image)) return;
  faded.add(image);
  fadeIn(image, FADE_MS);
}

/** Drawn in the same frame as what is around it, which the phone's view isn't here. */
export function FacePicture({ uri, isNew }: Face) {
  return (
    <img
      key={uri}
      ref={isNew ? fadeInNew : undefined}
      src={uri}
      alt=""
      decoding="sync"
      draggable={false}
      style={filling}
    />
  );
}
