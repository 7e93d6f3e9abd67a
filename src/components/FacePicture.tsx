import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

import type { Face } from '../services/faces';

const FADE_MS = 120;

/** Covers the initials of an avatar. One that was known doesn't fade in. */
export function FacePicture({ uri, isNew }: Face) {
  return (
    <Image
      source={uri}
      recyclingKey={uri}
      contentFit="cover"
      transition={isNew ? FADE_MS : 0}
      // Files lie on the disk already.
      cachePolicy={uri.startsWith('file:') ? 'memory' : 'memory-disk'}
      style={StyleSheet.absoluteFill}
    />
  );
}
