import { useEffect, useRef, useState } from 'react';

import { imageEditor } from '../../platform/imageEditor';
import type { ImageSize } from '../../platform/imageEditor.types';
import type { TurnedPhoto } from '../../platform/photoPainter.types';
import { turnedBy } from '../../platform/turnedBy';
import { fitPicture } from '../cropFrame';

const TURNED_QUALITY = 0.95;

function sizeIn(area: ImageSize, photo: ImageSize): ImageSize {
  const { w, h } = fitPicture(photo, area);
  return { width: w, height: h };
}

/** `size` is null where nobody knows it yet. */
type Replacement = { uri: string; size: ImageSize | null };

type Coming = Replacement & {
  onLoad: (size: ImageSize) => void;
  onFail: (reason: Error) => void;
};

/** The photo that is worked on, and where it lies on the screen. */
export function usePhoto(picked: string) {
  const [{ uri, quarterTurns }, setPhoto] = useState<TurnedPhoto>({
    uri: picked,
    quarterTurns: 0,
  });
  /** Of its file, before it is turned. */
  const [size, setSize] = useState<ImageSize | null>(null);
  const [area, setArea] = useState<ImageSize | null>(null);
  const [firstArea, setFirstArea] = useState<ImageSize | null>(null);
  const [coming, setComing] = useState<Coming | null>(null);
  useEffect(() => () => coming?.onFail(new Error('Closed')), [coming]);

  const turnsAhead = useRef(0);
  const [shownAhead, setShownAhead] = useState(0);
  function turnAhead(turns: number): void {
    turnsAhead.current = turns;
    setShownAhead(turns);
  }

  const fitTurned = (turns: number) =>
    size && area && fitPicture(turnedBy(turns, size), area);
  const fit = fitTurned(quarterTurns);
  const seen = size && turnedBy(quarterTurns, size);
  return {
    uri,
    quarterTurns,
    size,
    setSize,
    /** What is to take its place. Until it can be seen, nothing changes. */
    coming,
    area,
    setArea(now: ImageSize): void {
      setArea(now);
      setFirstArea((first) => first ?? now);
    },
    fit,
    /** It is seen turned by so many more, with all that lies on it. */
    turnsAhead: shownAhead,
    scaleAhead:
      (fitTurned(quarterTurns + shownAhead)?.scale ?? 1) / (fit?.scale ?? 1),
    turnAhead: () => turnAhead(1),
    /** False when it isn't seen so any more. */
    turnFurtherAhead(): boolean {
      if (turnsAhead.current === 0) return false;
      turnAhead(turnsAhead.current + 1);
      return true;
    },
    turnBack: () => turnAhead(0),
    /**
     * What is drawn on it is measured on a sheet of this size: it stays where it
     * is on the photo when the window becomes another one.
     */
    sheet: seen && firstArea && sizeIn(firstArea, seen),
    turn: () => setPhoto({ uri, quarterTurns: quarterTurns + 1 }),
    /** `onShow` is for what changes in the same moment. */
    async replaceBy(other: Replacement, onShow: () => void): Promise<void> {
      try {
        const found = await new Promise<ImageSize>((onLoad, onFail) =>
          setComing({ ...other, onLoad, onFail }),
        );
        setPhoto({ uri: other.uri, quarterTurns: turnsAhead.current });
        turnAhead(0);
        setSize(found);
        onShow();
      } finally {
        setComing(null);
      }
    },
    /** As it is seen. It is written anew only when it was turned. */
    async fileAsync(): Promise<string> {
      if (quarterTurns % 4 === 0) return uri;
      const edit = { quarterTurns: quarterTurns % 4, quality: TURNED_QUALITY };
      return (await imageEditor.saveJpegAsync(uri, edit)).uri;
    },
  };
}

export type Photo = ReturnType<typeof usePhoto>;
