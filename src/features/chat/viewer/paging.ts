// Runs while a finger moves, on the interface's own thread. Positions are in
// pages: 2.5 shows the second half of page 2 and the first of page 3.

export type Range = { first: number; last: number };

/** Pages a second: a quick finger turns the page however short its way. */
const FLICK = 0.8;
/** Of a page: further than this it is turned also by a slow finger. */
const TURNS = 0.4;
/** Of the height, and heights a second. */
const CLOSES = 0.16;
const CLOSING_FLICK = 1.2;

/** Before the first page and after the last a finger draws a third as far. */
export function dragged(position: number, { first, last }: Range): number {
  'worklet';
  const kept = Math.min(Math.max(position, first), last);
  return kept + (position - kept) / 3;
}

/** The page to come to rest at: at most the next to the one that was left. */
export function nextPage(
  from: number,
  position: number,
  speed: number,
  { first, last }: Range,
): number {
  'worklet';
  const moved = position - from;
  const isFlick = Math.abs(speed) > FLICK;
  const turns = isFlick ? speed * moved > 0 : Math.abs(moved) > TURNS;
  const next = turns ? from + Math.sign(moved) : from;
  return Math.min(Math.max(next, first), last);
}

/** Whether a picture that was pulled up or down is let go. Both in heights. */
export function isPulledAway(pull: number, speed: number): boolean {
  'worklet';
  if (speed * pull < 0 && Math.abs(speed) > CLOSING_FLICK) return false;
  return Math.abs(pull) > CLOSES || Math.abs(speed) > CLOSING_FLICK;
}
