import { Image } from 'expo-image';
import { StyleSheet } from 'react-native';

export type TilePictureProps = {
  /** Where the whole picture can be drawn from. */
  address: string | null;
  /** A small JPEG in Base64 that stands there until then. */
  preview: string | null;
};

const BLUR = 6;

/** Fills a tile: first the preview, and over it the picture. */
export function TilePicture({ address, preview }: TilePictureProps) {
  return (
    <>
      {preview && (
        <Image
          source={`data:image/jpeg;base64,${preview}`}
          contentFit="cover"
          blurRadius={BLUR}
          style={StyleSheet.absoluteFill}
        />
      )}
      {address && (
        <Image
          source={address}
          contentFit="cover"
          cachePolicy="memory"
          style={StyleSheet.absoluteFill}
        />
      )}
    </>
  );
}
