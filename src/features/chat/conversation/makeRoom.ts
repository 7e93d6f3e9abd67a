import type { HostInstance } from 'react-native';

type Messages = {
  room: HostInstance | null;
  scrollToNewest: (animated: boolean) => void;
  /** The person wishes to see less movement. */
  isMotionReduced: boolean;
};

/**
 * To call when newer messages are about to be drawn: those in view slide away
 * for them. A phone keeps them in their place until it scrolls.
 */
export function makeRoom({
  room,
  scrollToNewest,
  isMotionReduced,
}: Messages): void {
  requestAnimationFrame(() => {
    const { scrollTop = 0, clientHeight = 0 } = room ?? {};
    // From far away there is nothing to follow with the eyes.
    scrollToNewest(!isMotionReduced && scrollTop < clientHeight);
  });
}
