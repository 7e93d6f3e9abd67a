import { useState } from 'react';

import { fitPicture } from '../../../components/cropFrame';
import { imageEditor } from '../../../platform/imageEditor';
import type { ImageSize } from '../../../platform/imageEditor.types';

const TURNED_QUALITY = 0.95;

export const turnedBy = (
  turns: number,
  { width, height }: ImageSize,
): ImageSize =>
  turns % 2 === 0 ? { width, height } : { width: height, height: width };

function sizeIn(area: ImageSize, photo: ImageSize): ImageSize {
  const { w, h } = fitPicture(photo, area);
  return { width: w, height: h };
}

/** The photo that is worked on, and where it lies on the screen. */
export function usePhoto(picked: string) {
  const [{ uri, turns }, setPhoto] = useState({
    uri: picked,
    /** To the right, by a quarter each. */
    turns: 0,
  });
  /** As it lies there, before it is turned. */
  const [size, setSize] = useState<ImageSize | null>(null);
  const [area, setArea] = useState<ImageSize | null>(null);
  const [firstArea, setFirstArea] = useState<ImageSize | null>(null);

  const seen = size && turnedBy(turns, size);
  return {
    uri,
    turns,
    size,
    setSize,
    area,
    setArea(now: ImageSize): void {
      setArea(now);
      setFirstArea((first) => first ?? now);
    },
    fit: seen && area && fitPicture(seen, area),
    /**
     * What is drawn on it is measured on a sheet of this size: it stays where it
     * is on the photo when the window becomes another one.
     */
    sheet: seen && firstArea && sizeIn(firstArea, seen),
    turn: () => setPhoto({ uri, turns: turns + 1 }),
    replaceBy(other: string): void {
      setSize(null);
      setPhoto({ uri: other, turns: 0 });
    },
    /** As it is seen. It is written anew only when it was turned. */
    async fileAsync(): Promise<string> {
      const quarterTurns = turns % 4;
      if (quarterTurns === 0) return uri;
      const edit = { quarterTurns, quality: TURNED_QUALITY };
      return (await imageEditor.saveJpegAsync(uri, edit)).uri;
    },
  };
}

export type Photo = ReturnType<typeof usePhoto>;
