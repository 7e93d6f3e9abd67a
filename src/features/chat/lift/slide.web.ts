import type { ViewStyle } from 'react-native';

import type { following as followingOnPhone, Slide } from './slide';

/** Without the script, which is busy with what comes into view. */
export function slideTo({ at, ms }: Slide, to: number, duration: number): void {
  ms.set(duration);
  at.set(to);
}

/** The first frame shows that something moves. */
const AHEAD_MS = 16;

export const following: typeof followingOnPhone = (ms) =>
  ({
    // Its picture is there before it begins to move.
    willChange: 'transform',
    transitionProperty: 'transform',
    transitionDuration: `${ms}ms`,
    transitionDelay: `${-AHEAD_MS}ms`,
    transitionTimingFunction: 'cubic-bezier(0.2, 0, 0, 1)',
  }) as ViewStyle;
