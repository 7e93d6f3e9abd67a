type Point = { x: number; y: number };

/** Of the straight pieces that a bend is made of. */
const PIECE = 3;

const at = ({ x, y }: Point) => `${x.toFixed(1)},${y.toFixed(1)}`;
const between = (one: Point, other: Point): Point => ({
  x: (one.x + other.x) / 2,
  y: (one.y + other.y) / 2,
});

/** From `start` to `end`, drawn towards the corner on its way. */
function bend(start: Point, corner: Point, end: Point): string {
  const way =
    Math.hypot(corner.x - start.x, corner.y - start.y) +
    Math.hypot(end.x - corner.x, end.y - corner.y);
  const pieces = Math.max(1, Math.round(way / PIECE));
  let path = '';
  for (let piece = 1; piece <= pieces; piece += 1) {
    const done = piece / pieces;
    const left = 1 - done;
    const along = (side: 'x' | 'y') =>
      left * left * start[side] +
      2 * left * done * corner[side] +
      done * done * end[side];
    path += ` L${at({ x: along('x'), y: along('y') })}`;
  }
  return path;
}

/**
 * A line that follows a finger. A fast one is noticed only here and there: the
 * line bends where straight pieces would show corners.
 */
export function beginStroke(start: Point) {
  let drawn = `M${at(start)}`;
  let drawnTo = start;
  let last = start;
  let hasMoved = false;
  return {
    moveTo(point: Point): void {
      if (point.x === last.x && point.y === last.y) return;
      const middle = between(last, point);
      drawn += bend(drawnTo, last, middle);
      drawnTo = middle;
      last = point;
      hasMoved = true;
    },
    /** Empty until the finger has moved. */
    path: () => (hasMoved ? `${drawn} L${at(last)}` : ''),
  };
}

export type StrokeInProgress = ReturnType<typeof beginStroke>;
