import { imageEditor } from '../platform/imageEditor';
import type { PickedMedia } from '../platform/imagePicker.types';
import { measureVideo } from '../platform/measureVideo';
import type { SharedFile } from '../platform/sharedContent.types';
import { within } from '../utils/within';

/** For all together, since nothing is shown before. A slow cloud may have them. */
const LONGEST_LOOK_MS = 3_000;

type Measures = Pick<PickedMedia, 'width' | 'height' | 'durationMs'>;
const UNKNOWN: Measures = { width: null, height: null, durationMs: null };

async function measure(
  uri: string,
  kind: PickedMedia['kind'],
): Promise<Measures> {
  if (kind === 'video') return measureVideo(uri);
  return { ...(await imageEditor.sizeAsync(uri)), durationMs: null };
}

/**
 * Photos and videos that lie with another application. One that can't be read goes
 * missing alone, when it is sent.
 */
export async function mediaFrom(files: SharedFile[]): Promise<PickedMedia[]> {
  const lookUntil = Date.now() + LONGEST_LOOK_MS;
  const media: PickedMedia[] = [];
  for (const { uri, mimeType, size: byteSize } of files) {
    const kind = mimeType.startsWith('video/') ? 'video' : 'image';
    const leftMs = lookUntil - Date.now();
    const measures = leftMs > 0 && (await within(leftMs, measure(uri, kind)));
    media.push({ uri, kind, ...(measures || UNKNOWN), byteSize, mimeType });
  }
  return media;
}
