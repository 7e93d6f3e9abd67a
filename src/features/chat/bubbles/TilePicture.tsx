import { Image } from 'expo-image';
import { useState } from 'react';
import { StyleSheet } from 'react-native';

export type TilePictureProps = {
  /** Where the whole picture can be drawn from. */
  address: string | null;
  /** A small JPEG in Base64 that stands there until then. */
  preview: string | null;
  /** There is nothing better to come. */
  isPreviewSharp: boolean;
};

const BLUR = 6;
const FADE_MS = 200;

/** Fills a tile: first the preview, and over it the picture. */
export function TilePicture({
  address,
  preview,
  isPreviewSharp,
}: TilePictureProps) {
  const [isNew] = useState(address === null);
  return (
    <>
      {preview && (
        <Image
          source={`data:image/jpeg;base64,${preview}`}
          contentFit="cover"
          blurRadius={isPreviewSharp ? 0 : BLUR}
          style={StyleSheet.absoluteFill}
        />
      )}
      {address && (
        <Image
          source={address}
          contentFit="cover"
          cachePolicy="memory"
          transition={isNew ? FADE_MS : 0}
          style={StyleSheet.absoluteFill}
        />
      )}
    </>
  );
}
