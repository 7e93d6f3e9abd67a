import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

import { gifAddress } from '../../../media/gifs';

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
    transition={FADE_MS}
    style={StyleSheet.absoluteFill}
  />
);
