import type { makeRoom as makeRoomOnPhone } from './makeRoom';

const SLIDING = { duration: 240, easing: 'cubic-bezier(0.2, 0.9, 0.3, 1)' };

/** All rows at once, and without the script, which is busy with the message. */
export const makeRoom: typeof makeRoomOnPhone = ({
  room,
  scrollToNewest,
  isMotionReduced,
}) => {
  const view = room as unknown as HTMLElement | null;
  const content = view?.firstElementChild;
  const newest = content?.firstElementChild;
  const before = newest?.getBoundingClientRect().top ?? 0;
  requestAnimationFrame(() => {
    scrollToNewest(false);
    if (!view || !content || !newest || isMotionReduced) return;
    const moved = before - newest.getBoundingClientRect().top;
    // From far away there is nothing to follow with the eyes.
    if (moved <= 0 || moved > view.clientHeight) return;
    // The list stands on its head.
    const from = { transform: `translateY(${-moved}px)` };
    content.animate([from, { transform: 'none' }], SLIDING);
  });
};
