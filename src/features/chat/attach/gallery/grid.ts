/** Between cells, across and down. */
export const CELL_GAP = 2;

const COLUMN = 100;
const FEWEST = 4;
const MOST = 8;

export const galleryColumns = (width: number): number =>
  Math.min(MOST, Math.max(FEWEST, Math.floor(width / COLUMN)));

export function cellSize(width: number): number {
  const columns = galleryColumns(width);
  return Math.floor((width - CELL_GAP * (columns - 1)) / columns);
}

/** To the nearest second: 0:00, 1:00, 62:05. */
export function clockOf(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}
