import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import { createVideoPlayer, type VideoPlayer } from 'expo-video';
import { PixelRatio } from 'react-native';

import { files } from './files';
import type { VideoFrames } from './videoFrames.types';

const QUALITY = 0.5;

async function saveFrame(
  player: VideoPlayer,
  atMs: number,
  maxHeight?: number,
): Promise<string> {
  const [frame] = await player.generateThumbnailsAsync(
    atMs / 1000,
    maxHeight ? { maxHeight } : undefined,
  );
  if (!frame) throw new Error('The video gives no picture');
  const image = await ImageManipulator.manipulate(frame).renderAsync();
  const saved = await image.saveAsync({
    format: SaveFormat.JPEG,
    compress: QUALITY,
  });
  image.release();
  frame.release();
  return saved.uri;
}

async function withVideo<Result>(
  uri: string,
  read: (player: VideoPlayer) => Promise<Result>,
): Promise<Result> {
  // The package would open it where all modules wait, and some clouds fetch the file
  // first. Here nothing else waits for them.
  if (uri.startsWith('content:')) await files.infoAsync(uri);
  // The package takes pictures from a path, and removes only what stands before it.
  const place = uri.startsWith('file:') ? decodeURIComponent(uri) : uri;
  const player = createVideoPlayer(place);
  try {
    return await read(player);
  } finally {
    player.release();
  }
}

export const videoFrames: VideoFrames = {
  saveJpegAsync: (videoUri, atMs) =>
    withVideo(videoUri, (player) => saveFrame(player, atMs)),
  saveStillsAsync: (videoUri, atMs, height) =>
    withVideo(videoUri, (player) =>
      Promise.all(
        atMs.map((moment) =>
          saveFrame(
            player,
            moment,
            PixelRatio.getPixelSizeForLayoutSize(height),
          ).catch(() => null),
        ),
      ),
    ),
};
