import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { LiveRegion } from '../../components/LiveRegion';
import { Overlay } from '../../components/Overlay';
import { useTranslation } from '../../i18n';
import { formatBytes } from '../../media/formats';
import { useTheme } from '../../theme/ThemeProvider';
import {
  radius,
  shadows,
  spacing,
  typeStyles,
  typography,
} from '../../theme/tokens';
import { leftToRight } from '../../utils/leftToRight';
import type { RestoreStage } from './restoreBackup';

export type Restore = { stage: RestoreStage; size: number };

const stay = () => undefined;

/** Lies over the screen until the restart: the chats can't be reached meanwhile. */
export function RestoreWindow({ restore }: { restore: Restore | null }) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <Overlay
      visible={restore !== null}
      label={t('backup', 'stepTitle')}
      from="middle"
      dismissBeside={false}
      onDismiss={stay}
    >
      {restore && (
        <View
          style={[
            styles.card,
            shadows.large,
            { backgroundColor: theme.surface, borderColor: theme.border },
          ]}
        >
          <ActivityIndicator size="large" color={theme.brand} />
          <Text
            role="heading"
            style={[
              typeStyles.contentHeading,
              { color: theme.textPrimary, fontSize: typography.sizeLg },
            ]}
          >
            {t('backup', 'stepTitle')}
          </Text>
          <LiveRegion>
            <Text style={[styles.stage, { color: theme.textSecondary }]}>
              {restore.stage === 'downloading'
                ? t('backup', 'downloading', {
                    size: leftToRight(formatBytes(restore.size)),
                  })
                : t('backup', 'restoring')}
            </Text>
          </LiveRegion>
        </View>
      )}
    </Overlay>
  );
}

const styles = StyleSheet.create({
  card: {
    width: '100%',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.xl,
    borderRadius: radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
  },
  stage: {
    fontSize: typography.sizeSm,
    lineHeight: 20,
    textAlign: 'center',
  },
});
