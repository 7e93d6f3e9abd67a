import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { onCanopy } from '../theme/tokens';
import { useCanopy, useCanopyTint } from './Canopy';
import { Icon } from './Icon';
import { Pressable } from './Pressable';

type Props = {
  label: string;
  onPress: () => void;
  /** Draws attention to it with a dot. */
  badge?: boolean;
  testID?: string;
} & (
  | { icon: IconName; children?: undefined }
  | { children: ReactNode; icon?: undefined }
);

/** In the header of a main screen: round with an icon, or a pill with content. */
export function CanopyButton(props: Props) {
  const { label, onPress, badge = false, testID, icon, children } = props;
  const theme = useTheme();
  const canopy = useCanopy();
  const tint = useCanopyTint();
  const [idle, held] = canopy
    ? [onCanopy.glass, onCanopy.glassPressed]
    : [theme.surfaceRaised, theme.selected];
  return (
    <Pressable
      testID={testID}
      aria-label={label}
      onPress={onPress}
      reach={6}
      style={({ pressed }) => [
        styles.button,
        icon ? styles.round : styles.pill,
        { backgroundColor: pressed ? held : idle },
      ]}
    >
      {icon ? <Icon name={icon} size={21} color={tint} /> : children}
      {badge && (
        <View
          style={[
            styles.dot,
            {
              backgroundColor: theme.unread,
              borderColor: canopy ? 'rgba(255,255,255,0.9)' : theme.background,
            },
          ]}
        />
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: {
    minHeight: 40,
    borderRadius: 20,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 5,
  },
  round: { width: 40, height: 40 },
  pill: { paddingHorizontal: 12 },
  dot: {
    position: 'absolute',
    top: 3,
    end: 3,
    width: 11,
    height: 11,
    borderRadius: 6,
    borderWidth: 2,
  },
});
