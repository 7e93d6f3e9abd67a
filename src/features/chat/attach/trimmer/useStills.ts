import { useEffect, useState } from 'react';

import { files } from '../../../../platform/files';
import { videoFrames } from '../../../../platform/videoFrames';

const COUNT = 9;

/** Pictures from all over the video; none until all are made. */
export function useStills(
  uri: string,
  durationMs: number,
  height: number,
): (string | null)[] {
  const [stills, setStills] = useState<(string | null)[]>([]);
  useEffect(() => {
    const moments = Array.from({ length: COUNT }, (_, place) =>
      Math.round((durationMs * (place + 0.5)) / COUNT),
    );
    const made = videoFrames
      .saveStillsAsync(uri, moments, height)
      .catch((error: unknown) => {
        console.warn('[VideoTrimmer] No stills:', error);
        return moments.map(() => null);
      });
    let isOpen = true;
    void made.then((all) => isOpen && setStills(all));
    return () => {
      isOpen = false;
      void made.then((all) =>
        Promise.all(all.map((still) => still && files.removeAsync(still))),
      );
    };
  }, [uri, durationMs, height]);
  return stills;
}
