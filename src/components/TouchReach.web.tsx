import type { Insets } from 'react-native';

/**
 * Catches presses around a control, which a browser's pressables don't. An element
 * of the browser's own: there are many, and a view has to do more.
 */
export function TouchReach({ by }: { by: Insets }) {
  const { top = 0, bottom = 0, left = 0, right = 0 } = by;
  return (
    <div
      aria-hidden
      style={{
        position: 'absolute',
        top: -top,
        bottom: -bottom,
        left: -left,
        right: -right,
      }}
    />
  );
}
