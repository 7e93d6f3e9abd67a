import { StyleSheet } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { haptics } from '../../../platform/haptics';
import type { IconName } from '../../../theme/iconName';
import { palette } from '../../../theme/tokens';

const SIZE = 44;

type Props = {
  icon: IconName;
  /** For screen readers. */
  label: string;
  onPress: () => void;
  /** Stands on a picture, not on a call's own colours. */
  onPicture?: boolean;
};

/** A round button at the top of a call. */
export function RoundControl({
  icon,
  label,
  onPress,
  onPicture = false,
}: Props) {
  return (
    <Pressable
      aria-label={label}
      onPress={() => {
        haptics.selection();
        onPress();
      }}
      style={({ pressed }) => [
        styles.circle,
        onPicture && styles.onPicture,
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={18} color={palette.neutral0} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  circle: {
    width: SIZE,
    height: SIZE,
    borderRadius: SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(255,255,255,0.2)',
  },
  onPicture: { backgroundColor: 'rgba(30,36,52,0.55)' },
  pressed: { opacity: 0.7 },
});
