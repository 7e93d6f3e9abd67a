import { files } from './files.node';
import type { VideoFrames } from './videoFrames.types';

/** Nothing is drawn here: any file stands for the frame. */
async function saveFrame(videoUri: string): Promise<string> {
  const frame = `${files.cacheFolder}frame-${Math.random()}.jpg`;
  await files.writeAsync(frame, videoUri);
  return frame;
}

export const videoFrames: VideoFrames = {
  saveJpegAsync: saveFrame,
  saveStillsAsync: (videoUri, atMs) =>
    Promise.all(atMs.map(() => saveFrame(videoUri))),
};
