import { requireNativeModule } from 'expo';
import {
  launchCameraAsync,
  launchImageLibraryAsync,
  type ImagePickerAsset,
  type ImagePickerResult,
} from 'expo-image-picker';

import {
  PickerLostError,
  type ImagePicker,
  type PickedMedia,
} from './imagePicker.types';
import type { SharedFile } from './sharedContent.types';

type ShareModule = { pickMedia(limit: number): Promise<SharedFile[]> };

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

async function pickedFrom(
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

const typeOf = { image: 'images', video: 'videos' } as const;
/** Nothing is compressed twice. */
const quality = 1;

export const imagePicker: ImagePicker = {
  pickAsync: (kinds) =>
    pickedFrom(
      launchImageLibraryAsync({
        mediaTypes: kinds.map((kind) => typeOf[kind]),
        quality,
      }),
    ),
  pickSeveralAsync: (limit) =>
    requireNativeModule<ShareModule>('OvuShare').pickMedia(limit),
  captureAsync: (kind) =>
    pickedFrom(
      launchCameraAsync({
        mediaTypes: [typeOf[kind === 'video' ? 'video' : 'image']],
        quality,
      }),
    ),
};
