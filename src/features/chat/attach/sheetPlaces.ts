// Runs while a finger moves, on the interface's own thread. All in points, from
// the place of the open sheet downwards.

export type SheetPlace = 'expanded' | 'collapsed' | 'closed';

/** The option grid and the header stand below this band. */
export const GRIP_HEIGHT = 22;
export const HEADER_HEIGHT = 52;
/** The pictures of the open sheet begin here. */
export const LIST_TOP = GRIP_HEIGHT + HEADER_HEIGHT;

const FARTHEST_STEP = 120;
/** Points a second, downwards. */
const THROWN = { open: -500, shut: 600, away: 700 };

type Release = {
  wasExpanded: boolean;
  /** Where the sheet was let go. */
  at: number;
  speed: number;
  /** Of the collapsed sheet: how far down it stands, and what is seen of it. */
  drop: number;
  collapsedHeight: number;
};

/** Where a sheet goes that was let go; null when it was never moved. */
export function placeAfterDrag({
  wasExpanded,
  at,
  speed,
  drop,
  collapsedHeight,
}: Release): SheetPlace | null {
  'worklet';
  const step = Math.min(FARTHEST_STEP, drop / 4);
  const isFarDown = at > drop + 0.3 * collapsedHeight;
  if (wasExpanded) {
    if (at < 1) return null;
    if (isFarDown) return 'closed';
    return speed > THROWN.shut || at > step ? 'collapsed' : 'expanded';
  }
  if (speed < THROWN.open || at < drop - step) return 'expanded';
  return speed > THROWN.away || isFarDown ? 'closed' : 'collapsed';
}
