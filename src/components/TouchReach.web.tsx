import { View, type Insets } from 'react-native';

/** Catches presses around a control, which a browser's pressables don't. */
export function TouchReach({ by }: { by: Insets }) {
  const { top = 0, bottom = 0, left = 0, right = 0 } = by;
  return (
    <View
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
