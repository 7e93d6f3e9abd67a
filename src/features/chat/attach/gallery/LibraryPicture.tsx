import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

import type { LibraryItem } from '../../../../platform/photoLibrary.types';

const FADE_MS = 100;

/** Fills what it stands in with the item's picture. */
export function LibraryPicture({ item }: { item: LibraryItem }) {
  return (
    <Image
      source={item.uri}
      recyclingKey={item.id}
      contentFit="cover"
      transition={FADE_MS}
      style={StyleSheet.absoluteFill}
    />
  );
}
