import type { HostInstance } from 'react-native';

type Change = {
  /** What the rows are scrolled in. */
  room: HostInstance | null;
  /** Given when newer messages come that are to be seen. */
  scrollToNewest?: (animated: boolean) => void;
  /** The person wishes to see less movement. */
  isMotionReduced: boolean;
};

/**
 * To call when the messages are about to be drawn anew: those in view slide to
 * their new places. A phone keeps them where they are until it scrolls.
 */
export function slideRows({
  room,
  scrollToNewest,
  isMotionReduced,
}: Change): void {
  if (!scrollToNewest) return;
  requestAnimationFrame(() => {
    const { scrollTop = 0, clientHeight = 0 } = room ?? {};
    // From far away there is nothing to follow with the eyes.
    scrollToNewest(!isMotionReduced && scrollTop < clientHeight);
  });
}
