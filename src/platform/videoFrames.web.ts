import { addressOf } from './blobAddresses.web';
import { files } from './files';
import { closeVideo, openVideo, showMoment } from './openVideo.web';
import type { VideoFrames } from './videoFrames.types';

const QUALITY = 0.5;

export const videoFrames: VideoFrames = {
  async saveJpegAsync(videoUri, atMs) {
    const video = await openVideo(await files.viewAddressAsync(videoUri));
    try {
      await showMoment(video, atMs / 1000);
      const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('The browser gives no drawing surface');
      context.drawImage(video, 0, 0);
      const frame = await canvas.convertToBlob({
        type: 'image/jpeg',
        quality: QUALITY,
      });
      return addressOf(frame);
    } finally {
      closeVideo(video);
    }
  },
};
