import {
  type CSSProperties,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';

import {
  fadeIn,
  filling,
  hideBroken,
} from '../../../components/fillingPicture.web';
import type { TilePictureProps } from './TilePicture';

const FADE_MS = 200;

// A blurred edge would let the ground through.
const blurred: CSSProperties = {
  ...filling,
  filter: 'blur(6px)',
  transform: 'scale(1.1)',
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
  const whole = useRef<HTMLImageElement>(null);
  const fail = useEffectEvent((image: HTMLImageElement) => {
    hideBroken(image);
    onError?.();
  });
  useEffect(() => {
    // What fails before it stands on the page tells nobody.
    const image = whole.current;
    if (image?.complete && image.naturalWidth === 0) fail(image);
  }, [address]);
  return (
    <>
      {preview && (
        <img
          src={`data:image/jpeg;base64,${preview}`}
          alt=""
          decoding="sync"
          onError={(event) => hideBroken(event.currentTarget)}
          draggable={false}
          style={{ ...(isPreviewSharp ? filling : blurred), objectFit: fit }}
        />
      )}
      {address && (
        <img
          ref={whole}
          src={address}
          alt=""
          // Large ones take many frames, which can pass where something stands.
          decoding={preview && !isFullSize ? 'async' : 'sync'}
          onLoad={(event) => {
            const { naturalWidth, naturalHeight, style } = event.currentTarget;
            style.visibility = '';
            onLoad?.({ width: naturalWidth, height: naturalHeight });
            if (!isNew) return;
            fadeIn(event.currentTarget, FADE_MS);
            setIsNew(false);
          }}
          onError={(event) => {
            hideBroken(event.currentTarget);
            onError?.();
          }}
          draggable={false}
          style={{ ...filling, objectFit: fit }}
        />
      )}
    </>
  );
}
