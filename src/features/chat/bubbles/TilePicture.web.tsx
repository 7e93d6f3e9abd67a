import type { CSSProperties } from 'react';

import type { TilePictureProps } from './TilePicture';

const filling: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  objectFit: 'cover',
};
// A blurred edge would let the ground through.
const blurred: CSSProperties = {
  ...filling,
  filter: 'blur(6px)',
  transform: 'scale(1.1)',
};

/** Drawn in the same frame as what is around it, which the phone's view isn't here. */
export function TilePicture({ address, preview }: TilePictureProps) {
  return (
    <>
      {preview && (
        <img
          src={`data:image/jpeg;base64,${preview}`}
          alt=""
          decoding="sync"
          draggable={false}
          style={blurred}
        />
      )}
      {address && (
        <img
          src={address}
          alt=""
          decoding="sync"
          draggable={false}
          style={filling}
        />
      )}
    </>
  );
}
