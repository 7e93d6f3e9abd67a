import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';

import type { Paging } from './usePaging';
import type { Zoom } from './useZoom';

type Props = {
  place: number;
  isCurrent: boolean;
  paging: Paging;
  zoom: Zoom;
  children: ReactNode;
};

/** Lays a page beside the others; the one in view goes with the fingers. */
export function PageFrame({
  place,
  isCurrent,
  paging: { position, pull, step },
  zoom: { scale, x, y },
  children,
}: Props) {
  const placed = useAnimatedStyle(() => {
    const across = (place - position.get()) * step;
    if (!isCurrent) return { transform: [{ translateX: across }] };
    return {
      transform: [
        { translateX: across + x.get() },
        { translateY: pull.get() + y.get() },
        { scale: scale.get() },
      ],
    };
  });
  return (
    <Animated.View
      aria-hidden={!isCurrent}
      style={[StyleSheet.absoluteFill, placed]}
    >
      {children}
    </Animated.View>
  );
}
