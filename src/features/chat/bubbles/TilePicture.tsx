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
  /** `contain` shows the whole picture, with a gap where it doesn't fill. */
  fit?: 'cover' | 'contain';
  /** For one that will be enlarged. */
  isFullSize?: boolean;
  onLoad?: (size: { width: number; height: number }) => void;
  onError?: () => void;
};

const BLUR = 6;
const FADE_MS = 200;

/** Fills a tile: first the preview, and over it the picture. */
export function TilePicture({
  address,
  preview,
  isPreviewSharp,
  fit = 'cover',
  isFullSize = false,
  onLoad,
  onError,
}: TilePictureProps) {
  const [isNew] = useState(address === null);
  return (
    <>
      {preview && (
        <Image
          source={`data:image/jpeg;base64,${preview}`}
          contentFit={fit}
          cachePolicy="memory"
          blurRadius={isPreviewSharp ? 0 : BLUR}
          style={StyleSheet.absoluteFill}
        />
      )}
      {address && (
        <Image
          source={address}
          contentFit={fit}
          cachePolicy="memory"
          allowDownscaling={!isFullSize}
          onLoad={({ source }) => onLoad?.(source)}
          onError={onError}
          transition={isNew ? FADE_MS : 0}
          style={StyleSheet.absoluteFill}
        />
      )}
    </>
  );
}
