import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  type SharedValue,
} from 'react-native-reanimated';

import { palette } from '../theme/tokens';
import {
  dragFrame,
  NOWHERE,
  type Fit,
  type Grip,
  type Rect,
} from './cropFrame';
import { LeftToRight } from './LeftToRight';

const CORNERS = ['topLeft', 'topRight', 'bottomLeft', 'bottomRight'] as const;

type Props = {
  frame: SharedValue<Rect>;
  fit: Fit;
  square: boolean;
  round: boolean;
};

/** The part that stays: bright, with a grip at each corner. */
export function CropGrips({ frame, fit, square, round }: Props) {
  const start = useSharedValue(NOWHERE);
  const drag = (grip: Grip) =>
    Gesture.Pan()
      .minDistance(0)
      .onBegin(() => {
        start.set(frame.get());
      })
      .onUpdate(({ translationX: x, translationY: y }) => {
        frame.set(dragFrame(grip, start.get(), { x, y }, fit, square));
      });

  const placed = useAnimatedStyle(() => {
    const { x, y, w, h } = frame.get();
    return {
      width: w,
      height: h,
      transform: [{ translateX: x }, { translateY: y }],
    };
  });
  // One border so wide that it covers everything outside: separate pieces would
  // show seams where they meet.
  const width = 2 * Math.max(fit.x + fit.w, fit.y + fit.h);
  const shade = useAnimatedStyle(() => {
    const { x, y, w, h } = frame.get();
    return {
      left: x - width,
      top: y - width,
      width: w + 2 * width,
      height: h + 2 * width,
      borderWidth: width,
      borderRadius: round ? width + w / 2 : 0,
    };
  });
  const outline = useAnimatedStyle(() => ({
    borderRadius: round ? frame.get().w / 2 : 0,
  }));

  return (
    <LeftToRight style={StyleSheet.absoluteFill}>
      <View style={[StyleSheet.absoluteFill, styles.clip]}>
        <Animated.View style={[styles.shade, shade]} />
      </View>
      <Animated.View style={[styles.frame, placed]}>
        <GestureDetector gesture={drag('move')}>
          <Animated.View style={[styles.outline, outline]}>
            <View style={[styles.line, styles.upright, { left: '33.3%' }]} />
            <View style={[styles.line, styles.upright, { left: '66.6%' }]} />
            <View style={[styles.line, styles.level, { top: '33.3%' }]} />
            <View style={[styles.line, styles.level, { top: '66.6%' }]} />
          </Animated.View>
        </GestureDetector>
        {CORNERS.map((corner) => (
          <GestureDetector key={corner} gesture={drag(corner)}>
            <View style={[styles.grip, styles[corner]]}>
              <View style={styles.dot} />
            </View>
          </GestureDetector>
        ))}
      </Animated.View>
    </LeftToRight>
  );
}

const GRIP = 44;

const styles = StyleSheet.create({
  clip: { overflow: 'hidden', pointerEvents: 'none' },
  shade: { position: 'absolute', borderColor: 'rgba(0,0,0,0.6)' },
  frame: { position: 'absolute', top: 0, left: 0 },
  outline: {
    ...StyleSheet.absoluteFill,
    borderWidth: 2,
    borderColor: '#FFFFFF',
    overflow: 'hidden',
  },
  line: { position: 'absolute', backgroundColor: 'rgba(255,255,255,0.5)' },
  upright: { top: 0, bottom: 0, width: StyleSheet.hairlineWidth },
  level: { left: 0, right: 0, height: StyleSheet.hairlineWidth },
  grip: {
    position: 'absolute',
    width: GRIP,
    height: GRIP,
    alignItems: 'center',
    justifyContent: 'center',
  },
  topLeft: { top: -GRIP / 2, left: -GRIP / 2 },
  topRight: { top: -GRIP / 2, right: -GRIP / 2 },
  bottomLeft: { bottom: -GRIP / 2, left: -GRIP / 2 },
  bottomRight: { bottom: -GRIP / 2, right: -GRIP / 2 },
  dot: {
    width: 18,
    height: 18,
    borderRadius: 9,
    borderWidth: 2,
    borderColor: palette.brand700,
    backgroundColor: '#FFFFFF',
  },
});
