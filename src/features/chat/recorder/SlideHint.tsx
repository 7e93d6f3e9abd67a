import { StyleSheet, Text } from 'react-native';
import Animated, {
  interpolate,
  useAnimatedStyle,
} from 'react-native-reanimated';

import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import { layoutDirection } from '../../../platform/layoutDirection';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typography } from '../../../theme/tokens';
import { CANCEL_DISTANCE, type Drag } from './drag';

/** Goes along with the finger, and fades the nearer nothing will be sent. */
export function SlideHint({ drag }: { drag: Drag }) {
  const theme = useTheme();
  const { t } = useTranslation();
  const sign = layoutDirection.isRtl() ? -1 : 1;
  const slid = useAnimatedStyle(() => {
    const inward = drag.inward.get();
    return {
      opacity: interpolate(inward, [-CANCEL_DISTANCE, 0], [0.15, 1], 'clamp'),
      transform: [{ translateX: 0.6 * inward * sign }],
    };
  });
  return (
    <Animated.View style={[styles.hint, slid]}>
      <Icon name="chevron-back" size={16} color={theme.textSecondary} />
      <Text
        numberOfLines={1}
        style={{ color: theme.textSecondary, fontSize: typography.sizeSm }}
      >
        {t('sheets', 'slideCancel')}
      </Text>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  hint: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: spacing.xxs,
  },
});
