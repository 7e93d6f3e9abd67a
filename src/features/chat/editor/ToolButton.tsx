import { StyleSheet, View, type ViewProps } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { IconName } from '../../../theme/iconName';

type Props = {
  icon: IconName;
  label: string;
  isActive?: boolean;
  onPress: () => void;
};

/** Dark enough for white signs over the brightest photo. */
export const ToolPlate = ({ style, ...props }: ViewProps) => (
  <View {...props} style={[styles.plate, style]} />
);

export function ToolButton({ icon, label, isActive, onPress }: Props) {
  return (
    <Pressable
      aria-label={label}
      aria-selected={isActive}
      onPress={onPress}
      style={({ pressed }) => [
        styles.tool,
        pressed && styles.pressed,
        isActive && styles.active,
      ]}
    >
      <Icon name={icon} size={22} color={isActive ? '#000000' : '#FFFFFF'} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  plate: { borderRadius: 22, backgroundColor: 'rgba(0,0,0,0.6)' },
  tool: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 22,
  },
  pressed: { backgroundColor: 'rgba(255,255,255,0.2)' },
  active: { backgroundColor: '#FFFFFF' },
});
