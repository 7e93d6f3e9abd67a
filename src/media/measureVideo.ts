import { files } from '../platform/files';
import { imageEditor } from '../platform/imageEditor';
import type { PickedMedia } from '../platform/imagePicker.types';
import { video } from '../platform/video';
import { videoFrames } from '../platform/videoFrames';
import { within } from '../utils/within';

const LONGEST_WAIT_MS = 3_000;

/** 0 when it can't be played. */
async function lengthOf(uri: string): Promise<number> {
  const opened = video.open(uri);
  let stop = () => {};
  const isKnown = new Promise<void>((resolve) => {
    const look = () => {
      const { duration, hasFailed } = opened.state();
      if (duration > 0 || hasFailed) resolve();
    };
    stop = opened.onChange(look);
    look();
  });
  await within(LONGEST_WAIT_MS, isKnown);
  stop();
  const { duration } = opened.state();
  opened.close();
  return Number.isFinite(duration) ? Math.round(duration * 1000) : 0;
}

async function sizeOf(uri: string) {
  const frame = await videoFrames.saveJpegAsync(uri, 0);
  try {
    return await imageEditor.sizeAsync(frame);
  } finally {
    await files.removeAsync(frame);
  }
}

/** What the system's picker tells of a video, and nobody else. */
export async function measureVideo(
  uri: string,
): Promise<Pick<PickedMedia, 'width' | 'height' | 'durationMs'>> {
  const [durationMs, size] = await Promise.all([
    lengthOf(uri),
    within(LONGEST_WAIT_MS, sizeOf(uri)),
  ]);
  return {
    width: size?.width ?? null,
    height: size?.height ?? null,
    durationMs,
  };
}
