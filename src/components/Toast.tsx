import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { FadeInDown, ReduceMotion } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { useAppLockState } from '../store/appLockState';
import { useToastStore, type ToastTone } from '../store/toasts';
import type { IconName } from '../theme/iconName';
import { isDarkTheme, type Theme } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { motion, radius, shadows, spacing } from '../theme/tokens';
import { Icon } from './Icon';
import { Pressable } from './Pressable';

const SHOWN_MS: Record<ToastTone, number> = {
  neutral: 3_000,
  success: 3_000,
  error: 4_500,
};

const looks: Record<ToastTone, { icon: IconName; color: keyof Theme }> = {
  neutral: { icon: 'information-circle', color: 'textPrimary' },
  success: { icon: 'checkmark-circle', color: 'success' },
  error: { icon: 'alert-circle', color: 'danger' },
};

/** Keeps the tab bar, or the field of a chat, in reach below the toast. */
const ABOVE_BAR = 60 + spacing.md;

/** Shows the toast and ends it. Mounted once, above all screens. */
export function ToastViewport() {
  const theme = useTheme();
  const insets = useSafeAreaInsets();
  const { message, tone, nonce, hide } = useToastStore();

  // Nobody sees it below the lock.
  const isLocked = useAppLockState(({ locked }) => locked);
  useEffect(() => {
    if (!message || isLocked) return;
    const timer = setTimeout(hide, SHOWN_MS[tone]);
    return () => clearTimeout(timer);
  }, [message, tone, nonce, hide, isLocked]);

  if (!message) return null;
  const { icon, color } = looks[tone];
  return (
    <View style={[styles.viewport, { bottom: insets.bottom + ABOVE_BAR }]}>
      <Animated.View
        role="alert"
        aria-live="assertive"
        entering={FadeInDown.duration(motion.standard).reduceMotion(
          ReduceMotion.System,
        )}
        style={[
          styles.card,
          shadows.large,
          {
            borderColor: theme.border,
            // A shadow alone doesn't lift it off a dark screen.
            backgroundColor: isDarkTheme(theme)
              ? theme.surfaceRaised
              : theme.surface,
          },
        ]}
      >
        <Icon name={icon} size={21} color={theme[color]} />
        <Text style={[styles.message, { color: theme.textPrimary }]}>
          {message}
        </Text>
        <Pressable aria-label="Dismiss notification" reach={15} onPress={hide}>
          <Icon name="close" size={19} color={theme.textSecondary} />
        </Pressable>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  viewport: {
    position: 'absolute',
    start: 0,
    end: 0,
    zIndex: 999,
    paddingHorizontal: spacing.lg,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  card: {
    width: '100%',
    maxWidth: 520,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    paddingHorizontal: spacing.lg,
    paddingVertical: 10,
    borderRadius: radius.md + 2,
    borderWidth: StyleSheet.hairlineWidth,
  },
  message: { flex: 1, fontSize: 15, lineHeight: 20 },
});
