import {
  launchCameraAsync,
  launchImageLibraryAsync,
  type ImagePickerAsset,
  type ImagePickerResult,
} from 'expo-image-picker';

export type PickedMedia = {
  uri: string;
  kind: 'image' | 'video';
  width: number | null;
  height: number | null;
  /** Of a video. */
  durationMs: number | null;
  /** 0 when not reported. */
  byteSize: number;
  mimeType: string;
};

/** The system lost the way back from its picker; only a restart mends it. */
export class PickerLostError extends Error {}

function pickedMedia(asset: ImagePickerAsset): PickedMedia {
  const video = asset.type === 'video';
  return {
    uri: asset.uri,
    kind: video ? 'video' : 'image',
    width: asset.width || null,
    height: asset.height || null,
    durationMs: video ? Math.round(asset.duration ?? 0) : null,
    byteSize: asset.fileSize ?? 0,
    mimeType: asset.mimeType ?? (video ? 'video/mp4' : 'image/jpeg'),
  };
}

async function firstOf(
  launched: Promise<ImagePickerResult>,
): Promise<PickedMedia | null> {
  try {
    const [asset] = (await launched).assets ?? [];
    return asset ? pickedMedia(asset) : null;
  } catch (error) {
    // The system has no code for it, only this text.
    if (/unregistered ActivityResultLauncher/i.test(String(error)))
      throw new PickerLostError('Picker lost', { cause: error });
    throw error;
  }
}

/** The system's picker and camera; null when the person backs out. */
export const imagePicker = {
  pickImageAsync: () =>
    firstOf(launchImageLibraryAsync({ mediaTypes: ['images'], quality: 1 })),
  captureAsync: (kind: 'photo' | 'video') =>
    firstOf(
      launchCameraAsync({
        mediaTypes: [kind === 'video' ? 'videos' : 'images'],
        quality: 1,
      }),
    ),
};
