import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { tint } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typeStyles, typography } from '../../../theme/tokens';

export const DISC = 84;

type Props = {
  /** Stands on a disc of this colour. */
  icon: ReactNode;
  color: string;
  /** Lies behind the disc, in its middle. */
  around?: ReactNode;
  title: string;
  text: string;
};

/** Where things stand between two phones, at a glance and in words. */
export function NfcNotice({ icon, color, around, title, text }: Props) {
  const theme = useTheme();
  return (
    <View style={styles.block}>
      <View>
        {around}
        <View style={[styles.disc, { backgroundColor: tint(color, 0.12) }]}>
          {icon}
        </View>
      </View>
      <Text
        style={[
          typeStyles.contentHeading,
          styles.title,
          { color: theme.textPrimary },
        ]}
      >
        {title}
      </Text>
      <Text style={[styles.text, { color: theme.textSecondary }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: 'center' },
  disc: {
    width: DISC,
    height: DISC,
    borderRadius: DISC / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: {
    marginTop: spacing.lg,
    fontSize: typography.sizeLg,
    textAlign: 'center',
  },
  text: {
    marginTop: spacing.xs,
    maxWidth: 300,
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
  },
});
