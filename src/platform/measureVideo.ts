import { files } from './files';
import { imageEditor } from './imageEditor';
import type { MeasureVideo } from './measureVideo.types';
import { video } from './video';
import { videoFrames } from './videoFrames';

async function lengthOf(uri: string): Promise<number> {
  const opened = video.open(uri);
  let stop = () => {};
  try {
    return await new Promise((resolve, reject) => {
      stop = opened.onChange(() => {
        const { duration, hasFailed } = opened.state();
        if (hasFailed) reject(new Error('Not a video'));
        else if (duration > 0) resolve(Math.round(duration * 1000));
      });
    });
  } finally {
    stop();
    opened.close();
  }
}

/** Players tell how a video is stored, which may be lying on its side. */
async function sizeOf(uri: string) {
  const frame = await videoFrames.saveJpegAsync(uri, 0);
  try {
    return await imageEditor.sizeAsync(frame);
  } finally {
    await files.removeAsync(frame);
  }
}

export const measureVideo: MeasureVideo = async (uri) => {
  const [durationMs, size] = await Promise.all([lengthOf(uri), sizeOf(uri)]);
  return { ...size, durationMs };
};
