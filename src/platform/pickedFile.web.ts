import { addressOf } from './blobAddresses.web';
import { imageEditor } from './imageEditor';
import type { PickedMedia } from './imagePicker.types';
import { measureVideo } from './measureVideo.web';

type Measures = Pick<PickedMedia, 'width' | 'height' | 'durationMs'>;

async function measurePhoto(uri: string): Promise<Measures> {
  const { width, height } = await imageEditor.sizeAsync(uri);
  return { width: width || null, height: height || null, durationMs: null };
}

/** Sizes are missing when this browser can't read the file. */
export async function pickedFile(file: Blob): Promise<PickedMedia> {
  const isVideo = file.type.startsWith('video/');
  const uri = addressOf(file);
  const unread = { width: null, height: null, durationMs: isVideo ? 0 : null };
  const measure = isVideo ? measureVideo : measurePhoto;
  return {
    uri,
    kind: isVideo ? 'video' : 'image',
    ...(await measure(uri).catch((): Measures => unread)),
    byteSize: file.size,
    mimeType: file.type || 'image/jpeg',
  };
}
