import { imageEditor } from '../platform/imageEditor';
import type { PickedMedia } from '../platform/imagePicker.types';
import { measureVideo } from '../platform/measureVideo';
import type { SharedFile } from '../platform/sharedContent.types';
import { within } from '../utils/within';

/** A slow cloud may have it. The others aren't looked at then. */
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
  const media: PickedMedia[] = [];
  let isSlow = false;
  for (const { uri, mimeType, size: byteSize } of files) {
    const kind = mimeType.startsWith('video/') ? 'video' : 'image';
    const look = () => measure(uri, kind).catch(() => UNKNOWN);
    const measures: Measures | null = isSlow
      ? null
      : await within(LONGEST_LOOK_MS, look());
    isSlow = measures === null;
    media.push({ uri, kind, ...(measures ?? UNKNOWN), byteSize, mimeType });
  }
  return media;
}
