import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import { createVideoPlayer } from 'expo-video';

import type { VideoFrames } from './videoFrames.types';

const QUALITY = 0.5;

export const videoFrames: VideoFrames = {
  async saveJpegAsync(videoUri, atMs) {
    const player = createVideoPlayer(videoUri);
    try {
      const [frame] = await player.generateThumbnailsAsync(atMs / 1000);
      if (!frame) throw new Error('The video gives no picture');
      const image = await ImageManipulator.manipulate(frame).renderAsync();
      const saved = await image.saveAsync({
        format: SaveFormat.JPEG,
        compress: QUALITY,
      });
      image.release();
      frame.release();
      return saved.uri;
    } finally {
      player.release();
    }
  },
};
