import { useLater } from './useLater';
import { useScreenVisible } from './useScreenVisible';

/** Leaves the first rows their time. */
const SETTLING_MS = 400;

/**
 * True once the screen has been in sight for a moment: a list draws what lies beyond
 * its edge only then.
 */
export const useIsSettled = (): boolean =>
  useLater(useScreenVisible() ? SETTLING_MS : null);
