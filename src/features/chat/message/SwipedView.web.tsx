import { type RefObject, useEffect, useRef } from 'react';
import { View } from 'react-native';
import { type SharedValue, useAnimatedReaction } from 'react-native-reanimated';

import { useStableCallback } from '../../../components/useStableCallback';
import type { SwipedViewProps } from './SwipedView';

/**
 * An animated view for each row would make a chat open noticeably later, and so would
 * one that could answer touches.
 */
export function SwipedView({
  onTouched,
  swipe,
  children,
  ...props
}: SwipedViewProps) {
  const view = useRef<View>(null);
  return (
    <View ref={view} onPointerDown={onTouched} {...props}>
      {swipe && <Movement view={view} shift={swipe.shift} />}
      {children}
    </View>
  );
}

type MovementProps = {
  view: RefObject<View | null>;
  shift: SharedValue<number>;
};

function Movement({ view, shift }: MovementProps) {
  const move = useStableCallback((transform: string) => {
    // In browsers a view is its element.
    const element = view.current as unknown as HTMLElement | null;
    element?.style.setProperty('transform', transform);
  });
  useAnimatedReaction(
    () => shift.get(),
    (x) => move(`translateX(${x}px)`),
  );
  useEffect(() => () => move(''), [move]);
  return null;
}
