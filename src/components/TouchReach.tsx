import type { Insets } from 'react-native';

/** A phone's pressables reach beyond their edges by themselves. */
export function TouchReach(_: { by: Insets }) {
  return null;
}
