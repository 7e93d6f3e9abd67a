import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../components/Icon';
import type { IconName } from '../../theme/iconName';
import { tint } from '../../theme/themes';
import { useTheme } from '../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../theme/tokens';

type Props = { icon: IconName; heading: string; text: string };

/** Says what becomes of the form below. */
export function ItemIntro({ icon, heading, text }: Props) {
  const theme = useTheme();
  return (
    <View style={[styles.panel, { backgroundColor: tint(theme.brand, 0.1) }]}>
      <View style={[styles.disc, { backgroundColor: theme.brand }]}>
        <Icon name={icon} size={22} color={theme.textInverse} />
      </View>
      <View style={styles.texts}>
        <Text
          role="heading"
          style={[
            styles.heading,
            { color: theme.textPrimary, fontSize: typography.sizeMd },
          ]}
        >
          {heading}
        </Text>
        <Text
          style={[
            styles.text,
            { color: theme.textSecondary, fontSize: typography.sizeSm },
          ]}
        >
          {text}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.md,
    borderRadius: radius.lg,
  },
  disc: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: 2 },
  heading: { fontWeight: '700' },
  text: { lineHeight: 19 },
});
