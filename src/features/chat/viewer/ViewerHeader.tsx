import { type ReactNode, useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, {
  useAnimatedStyle,
  type SharedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { IconButton } from '../../../components/IconButton';
import { useTranslation } from '../../../i18n';
import { radius, spacing } from '../../../theme/tokens';

const FADE_MS = 150;
/** Pulled this far, a picture is alone on the screen. */
const CLEARS = 60;

type Props = {
  isHidden?: boolean;
  /** How far the picture below is pulled away. */
  pull?: SharedValue<number>;
  /** Which of how many is in view. */
  count?: string;
  onClose: () => void;
  /** What else can be done, in front of the way out. */
  children?: ReactNode;
};

/** Lies over whatever the viewer shows. */
export function ViewerHeader({
  isHidden = false,
  pull,
  count,
  onClose,
  children,
}: Props) {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const shown = useSharedValue(0);
  useEffect(() => {
    shown.set(withTiming(isHidden ? 0 : 1, { duration: FADE_MS }));
  }, [shown, isHidden]);
  const faded = useAnimatedStyle(() => ({
    opacity: shown.get() * Math.max(0, 1 - Math.abs(pull?.get() ?? 0) / CLEARS),
    // Out of the way of fingers, keyboards and screen readers.
    display: shown.get() === 0 ? 'none' : 'flex',
  }));
  return (
    <View
      style={[
        styles.header,
        {
          top: insets.top + spacing.sm,
          paddingStart: insets.left + spacing.lg,
          paddingEnd: insets.right + spacing.lg,
        },
      ]}
    >
      {count !== undefined && (
        <Animated.View style={[styles.count, faded]}>
          <Text style={styles.countText}>{count}</Text>
        </Animated.View>
      )}
      <Animated.View style={[styles.buttons, faded]}>
        {children}
        <IconButton
          variant="glass"
          testID="media-viewer-close"
          icon="close"
          label={t('callSheet', 'close')}
          onPress={onClose}
        />
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    position: 'absolute',
    start: 0,
    end: 0,
    flexDirection: 'row',
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  count: {
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.5)',
    pointerEvents: 'none',
  },
  countText: {
    color: '#FFFFFF',
    fontSize: 13,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
  buttons: { flexDirection: 'row', gap: 4, marginStart: 'auto' },
});
