import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

import { gifAddress } from '../../../media/gifs';
import { shownGifs } from './shownGifs';

export type GifPictureProps = {
  url: string;
  /** `contain` shows all of it. */
  fit?: 'cover' | 'contain';
};

const FADE_MS = 120;

/** Fills what it stands in, and moves. */
export const GifPicture = ({ url, fit = 'cover' }: GifPictureProps) => (
  <Image
    source={gifAddress(url)}
    recyclingKey={url}
    contentFit={fit}
    cachePolicy="memory-disk"
    onLoad={() => shownGifs.add(url)}
    transition={shownGifs.has(url) ? 0 : FADE_MS}
    style={StyleSheet.absoluteFill}
  />
);
