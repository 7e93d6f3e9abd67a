/** Where a row stands in its list. */
export type Frame = {
  index: number;
  offset: number;
  length: number;
  inLayout: boolean;
};

/** What a list knows of its rows, by their keys. */
export type Frames = {
  _frames: Record<string, Frame>;
  _highestMeasuredFrameIndex: number;
  _averageCellLength: number;
  _totalCellLength: number;
  _totalCellsMeasured: number;
};

/** `keys`: of all rows in their new order. Each keeps its length. */
export function moveFrames(list: Frames, keys: string[]): void {
  const frames = list._frames;
  const isUnmoved = (key: string, index: number) =>
    (frames[key]?.index ?? index) === index;
  // Others came behind them: where each was measured is still exact.
  if (keys.every(isUnmoved)) return;

  const last = keys.findLastIndex((key) => frames[key]);
  const first = Object.values(frames).find(({ index }) => index === 0);
  let offset = first?.offset ?? 0;
  for (const [index, key] of keys.slice(0, last + 1).entries()) {
    const length = frames[key]?.length ?? list._averageCellLength;
    if (!frames[key]) {
      // Counted, since the list only adds the difference when it is drawn.
      list._totalCellLength += length;
      list._totalCellsMeasured += 1;
    }
    frames[key] = { inLayout: false, ...frames[key], index, offset, length };
    offset += length;
  }
  list._highestMeasuredFrameIndex = Math.max(0, last);
}
