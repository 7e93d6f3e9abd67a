import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { haptics } from '../../../platform/haptics';
import type { IconName } from '../../../theme/iconName';
import { palette } from '../../../theme/tokens';

/** By what it stands on. `ground` and `icon` have two: at rest and switched on. */
const looks = {
  light: {
    ground: [palette.neutral0, palette.brand600],
    icon: [palette.brand900, palette.neutral0],
    label: palette.neutral500,
  },
  glass: {
    ground: ['rgba(255,255,255,0.2)', palette.neutral0],
    icon: [palette.neutral0, palette.brand600],
    label: 'rgba(255,255,255,0.92)',
  },
  dark: {
    ground: ['rgba(30,36,52,0.55)', palette.neutral0],
    icon: [palette.neutral0, palette.brand900],
    label: 'rgba(255,255,255,0.9)',
  },
} as const;

type Props = {
  icon: IconName;
  label: string;
  onPress: () => void;
  active?: boolean;
  variant?: keyof typeof looks;
  size?: number;
  /** Off where screen readers alone need it. */
  showLabel?: boolean;
  disabled?: boolean;
  testID?: string;
};

/** A round button that may be switched on. */
export function RoundControl({
  icon,
  label,
  onPress,
  active = false,
  variant = 'light',
  size = 58,
  showLabel = true,
  disabled = false,
  testID,
}: Props) {
  const look = looks[variant];
  const state = active ? 1 : 0;
  return (
    <Pressable
      testID={testID}
      aria-label={label}
      aria-selected={active}
      disabled={disabled}
      onPress={() => {
        haptics.selection();
        onPress();
      }}
      style={({ pressed }) => [
        styles.control,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      <View
        style={[
          styles.circle,
          {
            width: size,
            height: size,
            borderRadius: size / 2,
            backgroundColor: look.ground[state],
          },
        ]}
      >
        <Icon
          name={icon}
          size={Math.round(0.4 * size)}
          color={look.icon[state]}
        />
      </View>
      {showLabel && (
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={1.3}
          style={[styles.label, { color: look.label }]}
        >
          {label}
        </Text>
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  control: { alignItems: 'center', gap: 6 },
  pressed: { opacity: 0.7 },
  disabled: { opacity: 0.4 },
  circle: { alignItems: 'center', justifyContent: 'center' },
  label: { fontSize: 12, fontWeight: '600' },
});
