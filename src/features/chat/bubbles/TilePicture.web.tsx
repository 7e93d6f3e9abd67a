import { type CSSProperties, type SyntheticEvent, useState } from 'react';

import type { TilePictureProps } from './TilePicture';

const FADE_MS = 200;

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

const fadeIn = ({ currentTarget }: SyntheticEvent<HTMLImageElement>) =>
  void currentTarget.animate([{ opacity: 0 }, { opacity: 1 }], FADE_MS);

/** The ground shows instead of the browser's mark for a broken picture. */
const hide = ({ currentTarget }: SyntheticEvent<HTMLImageElement>) => {
  currentTarget.style.visibility = 'hidden';
};

/** Drawn in the same frame as what is around it, which the phone's view isn't here. */
export function TilePicture({
  address,
  preview,
  isPreviewSharp,
  fit = 'cover',
  isFullSize = false,
  onLoad,
  onError,
}: TilePictureProps) {
  const [isNew, setIsNew] = useState(address === null);
  return (
    <>
      {preview && (
        <img
          src={`data:image/jpeg;base64,${preview}`}
          alt=""
          decoding="sync"
          onError={hide}
          draggable={false}
          style={{ ...(isPreviewSharp ? filling : blurred), objectFit: fit }}
        />
      )}
      {address && (
        <img
          src={address}
          alt=""
          // Large ones take many frames, which can pass where something stands.
          decoding={preview && !isFullSize ? 'async' : 'sync'}
          onLoad={(event) => {
            const { naturalWidth, naturalHeight, style } = event.currentTarget;
            style.visibility = '';
            onLoad?.({ width: naturalWidth, height: naturalHeight });
            if (!isNew) return;
            fadeIn(event);
            setIsNew(false);
          }}
          onError={(event) => {
            hide(event);
            onError?.();
          }}
          draggable={false}
          style={{ ...filling, objectFit: fit }}
        />
      )}
    </>
  );
}
