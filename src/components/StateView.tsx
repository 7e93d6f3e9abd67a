import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import type { IconName } from '../theme/iconName';
import { tint } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typeStyles, typography } from '../theme/tokens';
import { Icon } from './Icon';

type Props = {
  icon?: IconName;
  title: string;
  message?: string;
  action?: ReactNode;
  loading?: boolean;
};

/** Fills a screen or list that has nothing to show, or nothing yet. */
export function StateView({ icon, title, message, action, loading }: Props) {
  const theme = useTheme();
  return (
    <View role={loading ? 'progressbar' : undefined} style={styles.block}>
      {loading ? (
        <ActivityIndicator size="large" color={theme.brand} />
      ) : (
        icon && (
          <View
            style={[
              styles.centred,
              styles.halo,
              { backgroundColor: tint(theme.brand, 0.06) },
            ]}
          >
            <View
              style={[
                styles.centred,
                styles.disc,
                { backgroundColor: tint(theme.brand, 0.12) },
              ]}
            >
              <Icon name={icon} size={30} color={theme.brand} />
            </View>
          </View>
        )
      )}
      <Text
        style={[
          typeStyles.contentHeading,
          styles.title,
          { color: theme.textPrimary, fontSize: typography.sizeLg },
        ]}
      >
        {title}
      </Text>
      {message && (
        <Text
          style={[
            styles.message,
            { color: theme.textSecondary, fontSize: typography.sizeSm },
          ]}
        >
          {message}
        </Text>
      )}
      {action && <View style={styles.action}>{action}</View>}
    </View>
  );
}

const styles = StyleSheet.create({
  block: {
    flexGrow: 1,
    minHeight: 240,
    alignItems: 'center',
    justifyContent: 'center',
    padding: spacing.xl,
  },
  centred: { alignItems: 'center', justifyContent: 'center' },
  halo: { width: 104, height: 104, borderRadius: 52 },
  disc: { width: 72, height: 72, borderRadius: 36 },
  title: { textAlign: 'center', marginTop: spacing.lg },
  message: {
    textAlign: 'center',
    lineHeight: 20,
    maxWidth: 300,
    marginTop: spacing.xs,
  },
  action: { marginTop: spacing.lg },
});
