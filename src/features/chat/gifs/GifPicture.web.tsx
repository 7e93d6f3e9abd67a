import { useState } from 'react';

import {
  fadeIn,
  filling,
  hideBroken,
} from '../../../components/fillingPicture.web';
import { gifAddress } from '../../../media/gifs';
import type { GifPictureProps } from './GifPicture';
import { shownGifs } from './shownGifs';

const FADE_MS = 120;

/** The browser's own element, which rests while nobody sees it. */
export function GifPicture({ url, fit = 'cover' }: GifPictureProps) {
  const [isNew, setIsNew] = useState(!shownGifs.has(url));
  return (
    <img
      src={gifAddress(url)}
      alt=""
      decoding={isNew ? 'async' : 'sync'}
      draggable={false}
      onLoad={({ currentTarget }) => {
        if (!isNew) return;
        shownGifs.add(url);
        setIsNew(false);
        fadeIn(currentTarget, FADE_MS);
      }}
      onError={({ currentTarget }) => hideBroken(currentTarget)}
      // Its first picture would come down line by line.
      style={{ ...filling, objectFit: fit, opacity: isNew ? 0 : 1 }}
    />
  );
}
