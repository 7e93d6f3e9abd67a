import { shiftOf } from '../lift/shiftOf.web';
import type { holdRows as holdRowsOnPhone } from './holdRows';

let isHolding = false;

/**
 * To call when the messages are about to be drawn anew while the person reads
 * further up. What they read is above what changes its height, and a browser
 * would hold the lowest row instead.
 */
export const holdRows: typeof holdRowsOnPhone = (room) => {
  if (!room || isHolding) return;
  const view = room as unknown as HTMLElement;
  const { top: end } = view.getBoundingClientRect();
  const topOf = (row: Element) => row.getBoundingClientRect().top;
  const rows = [...(view.firstElementChild?.children ?? [])];
  // The list stands on its head: its last rows are the highest.
  const highest = rows.findLast((row) => topOf(row) >= end);
  if (!highest) return;
  const before = topOf(highest) - shiftOf(view);
  isHolding = true;
  requestAnimationFrame(() => {
    isHolding = false;
    const moved = topOf(highest) - shiftOf(view) - before;
    if (highest.isConnected && Math.abs(moved) >= 1) view.scrollTop -= moved;
  });
};
