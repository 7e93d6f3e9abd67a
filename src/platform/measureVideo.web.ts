import type { MeasureVideo } from './measureVideo.types';
import { closeVideo, openVideo, showMoment } from './openVideo.web';

export const measureVideo: MeasureVideo = async (uri) => {
  const video = await openVideo(uri);
  // What a browser recorded names its end only to whoever looks for it.
  if (video.duration === Infinity) await showMoment(video, 1e9);
  const { videoWidth: width, videoHeight: height, duration } = video;
  closeVideo(video);
  const durationMs = Number.isFinite(duration) ? Math.round(duration * 1e3) : 0;
  return { width: width || null, height: height || null, durationMs };
};
