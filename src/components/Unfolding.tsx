import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, {
  useAnimatedStyle,
  withTiming,
} from 'react-native-reanimated';

import { motion, spacing } from '../theme/tokens';
import { useReducedMotion } from './useReducedMotion';

/** Shadows reach so far beyond what casts them. */
const SHADOW = spacing.xl;

type Props = {
  children: ReactNode;
  /** Off folds it again. */
  isOpen?: boolean;
};

/** Makes room for what has just come, instead of pushing the rest away at once. */
export function Unfolding({ children, isOpen = true }: Props) {
  const duration = useReducedMotion() ? 0 : motion.standard;
  const [height, setHeight] = useState(0);
  const room = isOpen ? height : 0;
  const unfolding = useAnimatedStyle(() => ({
    height: withTiming(Math.max(room, SHADOW), { duration }),
    opacity: withTiming(room > 0 ? 1 : 0, { duration }),
  }));
  return (
    <Animated.View aria-hidden={!isOpen} style={[styles.room, unfolding]}>
      <View
        style={styles.content}
        onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
      >
        {children}
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  room: {
    height: SHADOW,
    opacity: 0,
    overflow: 'hidden',
    marginHorizontal: -SHADOW,
    marginBottom: -SHADOW,
  },
  content: {
    position: 'absolute',
    top: 0,
    start: 0,
    end: 0,
    paddingHorizontal: SHADOW,
    paddingBottom: SHADOW,
  },
});
