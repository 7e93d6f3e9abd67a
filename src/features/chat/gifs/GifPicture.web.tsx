import {
  fadeIn,
  filling,
  hideBroken,
} from '../../../components/fillingPicture.web';
import { gifAddress } from '../../../media/gifs';
import type { GifPictureProps } from './GifPicture';

const FADE_MS = 120;

/** The browser's own element: it rests while nobody sees it. */
export const GifPicture = ({ url, fit = 'cover' }: GifPictureProps) => (
  <img
    key={url}
    src={gifAddress(url)}
    alt=""
    decoding="async"
    draggable={false}
    onLoad={(event) => fadeIn(event.currentTarget, FADE_MS)}
    onError={(event) => hideBroken(event.currentTarget)}
    style={{ ...filling, objectFit: fit }}
  />
);
