import { usePathname } from 'expo-router';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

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
  isOnLock?: boolean;
  /** A `PillCaption`. */
  children?: ReactNode;
};

const BELOW_HEADER = 70;
const BELOW_CHIPS = 110;
/** Below their header stand a group's topics, or what is chosen from all calls. */
const WITH_CHIPS = /^\/(conversation\/|calls$)/;
/** Above the mark that stands there. */
const ON_LOCK = 2;

/** Leads back to a call from every other screen, and covers none of its buttons. */
export function ReturnPill({ isOnLock = false, ...props }: Props) {
  const insets = useSafeAreaInsets();
  const onScreen = WITH_CHIPS.test(usePathname()) ? BELOW_CHIPS : BELOW_HEADER;
  const top = insets.top + (isOnLock ? ON_LOCK : onScreen);
  return (
    <View style={[styles.place, { top }]}>
      <Pressable
        aria-label={props.label}
        onPress={props.onPress}
        style={({ pressed }) => [
          shadows.large,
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
    </View>
  );
}

export const PillCaption = ({ children }: { children: string | number }) => (
  <Text style={styles.caption}>{children}</Text>
);

const styles = StyleSheet.create({
  place: { position: 'absolute', end: 14, zIndex: 1000 },
  pill: {
    height: 44,
    maxWidth: 240,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    borderRadius: 22,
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
