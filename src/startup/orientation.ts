import { Dimensions, type ScaledSize } from 'react-native';

import { orientation } from '../platform/orientation';

/** From here on a screen is a tablet's or an unfolded phone's. */
export const LARGE_SCREEN_MIN_SHORT_SIDE = 600;

type Size = Pick<ScaledSize, 'width' | 'height'>;

export const orientationFor = ({ width, height }: Size) =>
  Math.min(width, height) >= LARGE_SCREEN_MIN_SHORT_SIDE ? 'free' : 'portrait';

/** Phones stay upright; large screens turn. Folding one changes the rule. */
export function startOrientationWatcher(): () => void {
  let applied: ReturnType<typeof orientationFor> | null = null;

  function apply(screen: Size) {
    const wanted = orientationFor(screen);
    if (wanted === applied) return;
    applied = wanted;
    const change =
      wanted === 'free'
        ? orientation.allowAllAsync()
        : orientation.keepUprightAsync();
    change.catch((error: unknown) => {
      applied = null; // The next change of the screen tries again.
      console.warn('[orientation] Could not set the orientation:', error);
    });
  }

  apply(Dimensions.get('screen'));
  const subscription = Dimensions.addEventListener('change', ({ screen }) =>
    apply(screen),
  );
  return () => subscription.remove();
}
