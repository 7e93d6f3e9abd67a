import type { ImageSize } from './imageEditor.types';
import { turnedBy } from './turnedBy';

/** As it lies in its file. `orientation`: how its camera noted that it was held. */
export type StoredPhoto = ImageSize & { orientation: number };

type Turn = { across: [number, number]; down: [number, number] };

const UPRIGHT: Turn = { across: [1, 0], down: [0, 1] };

/** By the camera's note: which way, across and down in the file, each side runs. */
const TURNS: Record<number, Turn> = {
  2: { across: [-1, 0], down: [0, 1] },
  3: { across: [-1, 0], down: [0, -1] },
  4: { across: [1, 0], down: [0, -1] },
  5: { across: [0, 1], down: [1, 0] },
  6: { across: [0, -1], down: [1, 0] },
  7: { across: [0, -1], down: [-1, 0] },
  8: { across: [0, 1], down: [-1, 0] },
};

const turnedRight = ({ across, down: [x, y] }: Turn): Turn => ({
  across: [0 - x, 0 - y],
  down: across,
});

/** What fits into a cheap phone's memory beside the photo that goes out. */
export const MOST_PIXELS = 34_000_000;

/** As it is seen. */
export const seenSize = ({ orientation, ...stored }: StoredPhoto): ImageSize =>
  TURNS[orientation]?.across[0] === 0 ? turnedBy(1, stored) : stored;

export type Reading = {
  /** The photo as it is seen and read. */
  size: ImageSize;
  /** Of how many pixels one is read, across and down; a power of two. */
  sample: number;
  /**
   * Three rows of a matrix that turns the stored picture upright. Its sides have
   * the length 1, before and after.
   */
  turn: number[];
};

export function readingOf(
  { width, height, orientation }: StoredPhoto,
  longestSide: number,
  quarterTurns = 0,
): Reading {
  let sample = 1;
  while (
    Math.max(width, height) / (sample * 2) >= longestSide ||
    (width * height) / sample ** 2 > MOST_PIXELS
  )
    sample *= 2;

  let turn = TURNS[orientation] ?? UPRIGHT;
  for (let turns = 0; turns < quarterTurns; turns += 1)
    turn = turnedRight(turn);
  const { across, down } = turn;
  const row = ([x, y]: [number, number]) => [x, y, x + y < 0 ? 1 : 0];
  const stored = {
    width: Math.floor(width / sample),
    height: Math.floor(height / sample),
  };
  const isUpright = across[1] === 0;
  return {
    size: isUpright ? stored : { width: stored.height, height: stored.width },
    sample,
    turn: [...row(across), ...row(down), 0, 0, 1],
  };
}
