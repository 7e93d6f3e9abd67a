import { addressOf } from './blobAddresses.web';
import { files } from './files';
import { closeVideo, openVideo, showMoment } from './openVideo.web';
import type { VideoFrames } from './videoFrames.types';

const QUALITY = 0.5;
const LOOK_EVERY_MS = 20;
const LOOKS = 50;

/** Right after a jump a busy browser may have no picture yet, and draws nothing. */
async function drawMoment(
  context: OffscreenCanvasRenderingContext2D,
  video: HTMLVideoElement,
): Promise<void> {
  const { width, height } = context.canvas;
  for (let looks = 0; looks < LOOKS; looks += 1) {
    context.drawImage(video, 0, 0, width, height);
    const [, , , opacity] = context.getImageData(0, 0, 1, 1).data;
    if (opacity !== 0) return;
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
}

async function saveFrame(
  video: HTMLVideoElement,
  atMs: number,
  height = video.videoHeight,
): Promise<string> {
  await showMoment(video, atMs / 1000);
  const width = Math.round((video.videoWidth * height) / video.videoHeight);
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The browser gives no drawing surface');
  await drawMoment(context, video);
  const jpeg = { type: 'image/jpeg', quality: QUALITY };
  return addressOf(await canvas.convertToBlob(jpeg));
}

async function withVideo<Result>(
  uri: string,
  read: (video: HTMLVideoElement) => Promise<Result>,
): Promise<Result> {
  const video = await openVideo(await files.viewAddressAsync(uri));
  try {
    return await read(video);
  } finally {
    closeVideo(video);
  }
}

export const videoFrames: VideoFrames = {
  saveJpegAsync: (videoUri, atMs) =>
    withVideo(videoUri, (video) => saveFrame(video, atMs)),
  saveStillsAsync: (videoUri, atMs, height) =>
    withVideo(videoUri, async (video) => {
      const stills: (string | null)[] = [];
      for (const moment of atMs)
        stills.push(
          await saveFrame(video, moment, height * devicePixelRatio).catch(
            () => null,
          ),
        );
      return stills;
    }),
};
