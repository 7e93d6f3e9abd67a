import { StyleSheet, Text } from 'react-native';

import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { Badge } from './Badge';
import { Icon } from './Icon';
import { Pressable } from './Pressable';

type Props = {
  label: string;
  active: boolean;
  onPress: () => void;
  icon?: IconName;
  /** How much waits there; nothing is shown for 0. */
  count?: number;
  testID?: string;
};

/** One of several choices that stand beside each other. */
export function Chip({
  label,
  active,
  onPress,
  icon,
  count = 0,
  testID,
}: Props) {
  const theme = useTheme();
  return (
    <Pressable
      testID={testID}
      aria-selected={active}
      onPress={onPress}
      reach={[4, 8]}
      style={({ pressed }) => [
        styles.pill,
        { backgroundColor: active ? theme.brand : theme.surfaceRaised },
        pressed && !active && styles.pressed,
      ]}
    >
      {icon && (
        <Icon
          name={icon}
          size={15}
          color={active ? theme.textInverse : theme.textSecondary}
        />
      )}
      <Text
        style={[
          styles.label,
          { color: active ? theme.textInverse : theme.textPrimary },
        ]}
      >
        {label}
      </Text>
      {count > 0 && <Badge value={count} />}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pill: {
    minHeight: 34,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    paddingHorizontal: 14,
    paddingVertical: 4,
    borderRadius: 999,
  },
  pressed: { opacity: 0.7 },
  label: { fontSize: 13, fontWeight: '600' },
});
