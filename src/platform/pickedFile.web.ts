import { addressOf } from './blobAddresses.web';
import { imageEditor } from './imageEditor';
import type { PickedMedia } from './imagePicker.types';
import { closeVideo, openVideo, showMoment } from './openVideo.web';

type Measures = Pick<PickedMedia, 'width' | 'height' | 'durationMs'>;

async function measurePhoto(uri: string): Promise<Measures> {
  const { width, height } = await imageEditor.sizeAsync(uri);
  return { width: width || null, height: height || null, durationMs: null };
}

async function measureVideo(uri: string): Promise<Measures> {
  const video = await openVideo(uri);
  // What a browser recorded names its end only to whoever looks for it.
  if (video.duration === Infinity) await showMoment(video, 1e9);
  const { videoWidth: width, videoHeight: height, duration } = video;
  closeVideo(video);
  const durationMs = Number.isFinite(duration) ? Math.round(duration * 1e3) : 0;
  return { width: width || null, height: height || null, durationMs };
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
