// All of it runs while fingers move, on the interface's own thread. Places are
// measured from the middle of the page.

export type Size = { width: number; height: number };
type Point = { x: number; y: number };
/** How a picture lies on its page: whole and in the middle, unless it was moved. */
export type Pose = Point & { scale: number };

export const WHOLE: Pose = { scale: 1, x: 0, y: 0 };

const LARGEST = 5;
const DOUBLE_TAP = 2.5;
/** How far fingers can go beyond what stays. */
const LIVE = { lowest: 0.7, highest: 1.3 * LARGEST };

/** A picture of unknown size counts as one that fills its page. */
export function fitted(picture: Size | null, page: Size): Size {
  'worklet';
  if (!picture?.width || !picture.height) return page;
  const fit = Math.min(
    page.width / picture.width,
    page.height / picture.height,
  );
  return { width: picture.width * fit, height: picture.height * fit };
}

export const within = (value: number, limit: number): number => {
  'worklet';
  return Math.min(Math.max(value, -limit), limit);
};

/** Beyond the limit a finger draws only a third as far. */
export const rubber = (value: number, limit: number): number => {
  'worklet';
  const kept = within(value, limit);
  return kept + (value - kept) / 3;
};

/**
 * How far the picture can be moved without a gap at its edge; not at all where
 * it is smaller than the page.
 */
export function reachOf(shown: Size, page: Size, scale: number): Point {
  'worklet';
  return {
    x: Math.max(0, (shown.width * scale - page.width) / 2),
    y: Math.max(0, (shown.height * scale - page.height) / 2),
  };
}

/** What lay between the fingers at the start stays between them. */
export function pinched(
  start: Pose,
  grip: Point,
  fingers: Point,
  factor: number,
): Pose {
  'worklet';
  const scale = Math.min(
    Math.max(start.scale * factor, LIVE.lowest),
    LIVE.highest,
  );
  const ratio = scale / start.scale;
  return {
    scale,
    x: fingers.x - (grip.x - start.x) * ratio,
    y: fingers.y - (grip.y - start.y) * ratio,
  };
}

/** Where it comes to rest when the fingers let go. */
export function settled(pose: Pose, shown: Size, page: Size): Pose {
  'worklet';
  const scale = Math.min(pose.scale, LARGEST);
  if (scale <= 1) return { scale: 1, x: 0, y: 0 };
  const reach = reachOf(shown, page, scale);
  return { scale, x: within(pose.x, reach.x), y: within(pose.y, reach.y) };
}

/** Enlarges what was tapped, or shows the whole picture again. */
export function doubleTapped(
  pose: Pose,
  at: Point,
  shown: Size,
  page: Size,
): Pose {
  'worklet';
  if (pose.scale > 1) return { scale: 1, x: 0, y: 0 };
  const x = at.x * (1 - DOUBLE_TAP);
  const y = at.y * (1 - DOUBLE_TAP);
  return settled({ scale: DOUBLE_TAP, x, y }, shown, page);
}
