import type { CSSProperties } from 'react';

import type { Face } from '../services/faces';

const FADE_MS = 120;

const style: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'cover',
};

const fadeIn = (image: HTMLImageElement | null) =>
  void image?.animate([{ opacity: 0 }, { opacity: 1 }], FADE_MS);

/** Drawn in the same frame as what is around it, which the phone's view isn't here. */
export function FacePicture({ uri, isNew }: Face) {
  return (
    <img
      key={uri}
      ref={isNew ? fadeIn : undefined}
      src={uri}
      alt=""
      decoding="sync"
      draggable={false}
      style={style}
    />
  );
}
