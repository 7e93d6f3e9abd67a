import { useEffect } from 'react';
import { StyleSheet } from 'react-native';
import Animated, {
  interpolateColor,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';

import { layoutDirection } from '../platform/layoutDirection';
import { haptics } from '../platform/haptics';
import { isDarkTheme } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { motion, palette } from '../theme/tokens';
import { filledWithoutColors, linedWithoutColors } from './forcedColors';
import { Pressable } from './Pressable';
import { useReducedMotion } from './useReducedMotion';

const WIDTH = 50;
const HEIGHT = 30;
const GAP = 3;
const THUMB = HEIGHT - 2 * GAP;
const WAY = WIDTH - 2 * GAP - THUMB;

/**
 * Only shows: what it stands in is pressed. Drawn here and not by the system,
 * whose switches look different on each phone and browser.
 */
export function SwitchTrack({ on }: { on: boolean }) {
  const theme = useTheme();
  const reducedMotion = useReducedMotion();
  const place = useSharedValue(on ? 1 : 0);
  useEffect(() => {
    const target = on ? 1 : 0;
    place.set(
      reducedMotion ? target : withTiming(target, { duration: motion.quick }),
    );
  }, [on, place, reducedMotion]);

  const way = layoutDirection.isRtl() ? -WAY : WAY;
  const track = useAnimatedStyle(() => ({
    backgroundColor: interpolateColor(
      place.get(),
      [0, 1],
      [theme.border, theme.brand],
    ),
  }));
  const offThumb = isDarkTheme(theme) ? palette.neutral300 : '#FFFFFF';
  const thumb = useAnimatedStyle(() => ({
    backgroundColor: interpolateColor(
      place.get(),
      [0, 1],
      [offThumb, '#FFFFFF'],
    ),
    transform: [{ translateX: place.get() * way }],
  }));
  return (
    <Animated.View style={[styles.track, track]}>
      <Animated.View style={[styles.thumb, thumb]} />
    </Animated.View>
  );
}

type Props = {
  value: boolean;
  onValueChange: (value: boolean) => void;
  disabled?: boolean;
  testID?: string;
  'aria-label'?: string;
};

export function AppSwitch({ value, onValueChange, disabled, ...props }: Props) {
  return (
    <Pressable
      {...props}
      role="switch"
      aria-checked={value}
      disabled={disabled}
      reach={[4, 9]}
      onPress={() => {
        haptics.selection();
        onValueChange(!value);
      }}
      style={disabled && styles.disabled}
    >
      <SwitchTrack on={value} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  disabled: { opacity: 0.45 },
  track: {
    ...linedWithoutColors,
    width: WIDTH,
    height: HEIGHT,
    borderRadius: HEIGHT / 2,
    pointerEvents: 'none',
  },
  thumb: {
    ...filledWithoutColors,
    position: 'absolute',
    top: GAP,
    start: GAP,
    width: THUMB,
    height: THUMB,
    borderRadius: THUMB / 2,
    boxShadow: [
      { offsetX: 0, offsetY: 1, blurRadius: 3, color: 'rgba(0,0,0,0.22)' },
    ],
  },
});
