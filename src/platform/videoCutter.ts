import { requireOptionalNativeModule } from 'expo';

import { throwIfAborted } from './throwIfAborted';
import type { CutVideo, VideoCutter } from './videoCutter.types';

type OvuMedia = {
  cutVideo(
    uri: string,
    startMs: number,
    endMs: number,
    keepSound: boolean,
  ): Promise<CutVideo>;
  stopCutting(): void;
};

const media = requireOptionalNativeModule<OvuMedia>('OvuMedia');

export const videoCutter: VideoCutter = {
  isSupported: media !== null,
  async cutAsync(uri, { startMs, endMs, keepSound }, signal) {
    if (!media) throw new Error('This version of the application cuts nothing');
    throwIfAborted(signal);
    const stop = () => media.stopCutting();
    signal.addEventListener('abort', stop);
    try {
      return await media.cutVideo(uri, startMs, endMs, keepSound);
    } finally {
      signal.removeEventListener('abort', stop);
    }
  },
};
