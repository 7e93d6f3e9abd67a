import type { ReactElement } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';

import type { IconName } from '../../theme/iconName';
import { Icon } from '../Icon';
import { Pressable } from '../Pressable';

type Props = {
  icon: IconName | ReactElement;
  label: string;
  isActive?: boolean;
  disabled?: boolean;
  onPress: () => void;
};

/** Dark enough for white signs over the brightest photo. */
export const ToolPlate = ({ style, ...props }: ViewProps) => (
  <View {...props} style={[styles.plate, style]} />
);

export function ToolButton({
  icon,
  label,
  isActive,
  disabled,
  onPress,
}: Props) {
  return (
    <Pressable
      aria-label={label}
      aria-selected={isActive}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.tool,
        pressed && styles.pressed,
        isActive && styles.active,
        disabled && styles.disabled,
      ]}
    >
      {typeof icon === 'string' ? (
        <Icon name={icon} size={22} color={isActive ? '#000000' : '#FFFFFF'} />
      ) : (
        icon
      )}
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
  disabled: { opacity: 0.4 },
});
