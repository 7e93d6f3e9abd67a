import { files } from './files.node';
import type { VideoFrames } from './videoFrames.types';

/** Nothing is drawn here: any file stands for the frame. */
export const videoFrames: VideoFrames = {
  async saveJpegAsync(videoUri) {
    const frame = `${files.cacheFolder}frame-${Math.random()}.jpg`;
    await files.writeAsync(frame, videoUri);
    return frame;
  },
};
