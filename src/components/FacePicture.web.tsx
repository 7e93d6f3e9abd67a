import type { Face } from '../services/faces';
import { fadeIn, filling } from './fillingPicture.web';

const FADE_MS = 120;

const fadeInNew = (image: HTMLImageElement | null) =>
  image ? fadeIn(image, FADE_MS) : undefined;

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
