import type { ReactNode } from 'react';
import { StyleSheet, Text } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { IconName } from '../../../theme/iconName';
import { palette, shadows, typography } from '../../../theme/tokens';

type Props = {
  icon: IconName;
  text: string;
  /** What a press does, for screen readers. */
  label: string;
  onPress: () => void;
  /** A `PillCaption`. */
  children?: ReactNode;
};

/** Leads back to a call. */
export const ReturnPill = (props: Props) => (
  <Pressable
    aria-label={props.label}
    reach={4}
    onPress={props.onPress}
    style={({ pressed }) => [
      shadows.medium,
      styles.pill,
      pressed && styles.pressed,
    ]}
  >
    <Icon name={props.icon} size={18} color="#FFFFFF" />
    <Text numberOfLines={1} style={styles.text}>
      {props.text}
    </Text>
    {props.children}
  </Pressable>
);

export const PillCaption = ({ children }: { children: string | number }) => (
  <Text accessible style={styles.caption}>
    {children}
  </Text>
);

const styles = StyleSheet.create({
  pill: {
    height: 36,
    maxWidth: 280,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    borderRadius: 18,
    backgroundColor: palette.brand600,
  },
  pressed: { backgroundColor: palette.brand700 },
  text: {
    flexShrink: 1,
    color: '#FFFFFF',
    fontSize: typography.sizeSm,
    fontWeight: typography.weightBold,
  },
  caption: {
    color: 'rgba(255,255,255,0.85)',
    fontSize: typography.sizeXs,
    fontVariant: ['tabular-nums'],
  },
});
