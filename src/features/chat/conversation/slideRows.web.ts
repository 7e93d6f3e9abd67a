import { shiftOf } from '../lift/shiftOf.web';
import type { slideRows as slideRowsOnPhone } from './slideRows';

const SLIDING = { duration: 240, easing: 'cubic-bezier(0.2, 0.9, 0.3, 1)' };

type Place = { top: number; rowHeight: number };

/**
 * Where the bubbles stand, from the newest up to the first that is out of sight.
 * What stands above one in its row may come and go without moving it.
 */
function placesOf(room: HTMLElement): Map<Element, Place> {
  const { top: end } = room.getBoundingClientRect();
  const shift = shiftOf(room);
  const places = new Map<Element, Place>();
  for (const row of room.firstElementChild?.children ?? []) {
    const bubble = row.querySelector('[role=article]') ?? row;
    const { top, bottom } = bubble.getBoundingClientRect();
    places.set(row, { top: top - shift, rowHeight: row.clientHeight });
    if (bottom < end) break;
  }
  return places;
}

/** Without the script, which is busy with the message itself. */
export const slideRows: typeof slideRowsOnPhone = ({
  room,
  scrollToNewest,
  isMotionReduced,
}) => {
  if (!room) return;
  const view = room as unknown as HTMLElement;
  const before = isMotionReduced ? null : placesOf(view);
  requestAnimationFrame(() => {
    scrollToNewest?.(false);
    if (!before) return;
    const rows = [...placesOf(view)];
    const isUnmoved =
      rows.length === before.size &&
      rows.every(([row, now]) => before.get(row)?.rowHeight === now.rowHeight);
    if (isUnmoved) return;

    // Those that are sliding go on from where they are seen.
    for (const [row] of rows)
      for (const slide of row.getAnimations()) slide.cancel();
    let moved = 0;
    // The oldest first: a new row comes along with the one above it.
    for (const [row, now] of [...placesOf(view)].reverse()) {
      const former = before.get(row);
      if (former) moved = former.top - now.top;
      // From far away there is nothing to follow with the eyes.
      if (Math.abs(moved) < 1 || Math.abs(moved) > view.clientHeight) continue;
      // The list stands on its head.
      const from = { translate: `0 ${-moved}px` };
      const slide = row.animate([from, { translate: '0 0' }], SLIDING);
      // Chromium was seen to take rows for inert long after the screen above them
      // had gone, until something changed in their own style.
      const { style } = row as HTMLElement;
      style.willChange = 'translate';
      slide.onfinish = slide.oncancel = () => {
        style.willChange = '';
      };
    }
  });
};
