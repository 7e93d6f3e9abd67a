import { useEffect, useState } from 'react';

import { generateThumbnail } from '../../../media/processMedia';
import type { PickedMedia } from '../../../platform/imagePicker.types';

/** By the place of the whole file; null for what can't be read. */
export type Thumbnails = Record<string, string | null>;

/** Those that the gallery had, and the others as they become ready. */
export function useThumbnails(items: PickedMedia[]): Thumbnails {
  const [thumbnails, setThumbnails] = useState<Thumbnails>(() =>
    Object.fromEntries(
      items.flatMap(({ uri, thumbnail }) =>
        thumbnail ? [[uri, thumbnail]] : [],
      ),
    ),
  );
  // The gallery shows how a video begins, which is often in black.
  const [missing] = useState(() =>
    items.filter(({ kind, thumbnail }) => kind === 'video' || !thumbnail),
  );
  useEffect(() => {
    let isOpen = true;
    const make = async () => {
      for (const item of missing) {
        if (!isOpen) return;
        const made = await generateThumbnail(item);
        setThumbnails((others) => ({
          ...others,
          [item.uri]: made ?? others[item.uri] ?? null,
        }));
      }
    };
    void make();
    return () => {
      isOpen = false;
    };
  }, [missing]);
  return thumbnails;
}
