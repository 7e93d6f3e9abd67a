import { StyleSheet } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';

import { Icon } from '../../../components/Icon';
import { useTheme } from '../../../theme/ThemeProvider';
import { shadows, spacing } from '../../../theme/tokens';
import { BUTTON_WIDTH, type Drag } from './drag';

/** Floats above the button: up there the recording goes on without the finger. */
export function LockHint({ drag }: { drag: Drag }) {
  const theme = useTheme();
  const risen = useAnimatedStyle(() => ({
    transform: [{ translateY: drag.up.get() / 2 }],
  }));
  return (
    <Animated.View
      aria-hidden
      style={[styles.hint, { backgroundColor: theme.surface }, risen]}
    >
      <Icon name="lock-closed" size={18} color={theme.textSecondary} />
      <Icon name="chevron-up" size={16} color={theme.textSecondary} />
    </Animated.View>
  );
}

const WIDTH = 40;

const styles = StyleSheet.create({
  hint: {
    position: 'absolute',
    bottom: '100%',
    end: spacing.sm + (BUTTON_WIDTH - WIDTH) / 2,
    width: WIDTH,
    marginBottom: spacing.xl,
    paddingVertical: spacing.sm,
    borderRadius: WIDTH / 2,
    alignItems: 'center',
    gap: spacing.xs,
    pointerEvents: 'none',
    ...shadows.medium,
  },
});
