import { useEffect, useRef, useState } from 'react';

import { generateThumbnail } from '../../../../media/processMedia';
import { discardPicked } from '../../../../media/mediaFolder';
import type { PickedMedia } from '../../../../platform/imagePicker.types';
import { videoCutter } from '../../../../platform/videoCutter';
import type { VideoCut } from '../../../../platform/videoCutter.types';

/** Cuts a picked video. Leaving the screen stops it, and nothing of it stays. */
export function useCutting(picked: PickedMedia) {
  const [state, setState] = useState<'ready' | 'busy' | 'failed'>('ready');
  const running = useRef<AbortController>(undefined);
  useEffect(() => () => running.current?.abort(), []);

  /** Hands on what the video has become, unless it failed or was stopped. */
  async function cut(
    how: VideoCut,
    handOn: (video: PickedMedia) => void,
  ): Promise<void> {
    const { signal } = (running.current = new AbortController());
    setState('busy');
    try {
      const made = await videoCutter.cutAsync(picked.uri, how, signal);
      const video = { ...picked, ...made, mimeType: 'video/mp4' };
      // The one at hand may show what was cut away.
      const thumbnail = await generateThumbnail(video);
      if (signal.aborted) await discardPicked(video.uri);
      else handOn({ ...video, thumbnail });
    } catch (error) {
      if (signal.aborted) return;
      console.warn('[VideoTrimmer] Could not cut the video:', error);
      setState('failed');
    }
  }
  return { cut, isBusy: state === 'busy', hasFailed: state === 'failed' };
}
