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

export const imagePicker: ImagePicker = {
  pickImageAsync: () =>
    firstOf(launchImageLibraryAsync({ mediaTypes: ['images'], quality: 1 })),
  captureAsync: (kind) =>
    firstOf(
      launchCameraAsync({
        mediaTypes: [kind === 'video' ? 'videos' : 'images'],
        quality: 1,
      }),
    ),
};
