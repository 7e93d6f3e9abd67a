import { useEffect, useState } from 'react';

import { generateVideoThumbnail } from '../../../media/processMedia';
import type { PickedMedia } from '../../../platform/imagePicker.types';

/** Small JPEGs in Base64 by the place of their video, as they become ready. */
export function useVideoStills(items: PickedMedia[]) {
  const [stills, setStills] = useState<Record<string, string | null>>({});
  const [videos] = useState(() =>
    items.flatMap(({ kind, uri }) => (kind === 'video' ? uri : [])),
  );
  useEffect(() => {
    let isOpen = true;
    const make = async () => {
      for (const uri of videos) {
        const still = await generateVideoThumbnail(uri);
        if (!isOpen) return;
        setStills((others) => ({ ...others, [uri]: still }));
      }
    };
    void make();
    return () => {
      isOpen = false;
    };
  }, [videos]);
  return stills;
}
