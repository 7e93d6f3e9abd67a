import { StyleSheet, Text, View } from 'react-native';

import { IconButton } from '../../components/IconButton';
import { RowDivider, RowTile } from '../../components/RowTile';
import { useBusy } from '../../components/useBusy';
import { t, useTranslation } from '../../i18n';
import { formatBytes } from '../../media/formats';
import { askFirst, showFailure } from '../../store/dialogs';
import type { IconName } from '../../theme/iconName';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { formatDayAndTime } from '../../utils/date';
import { leftToRight } from '../../utils/leftToRight';
import { type BackupKind, deleteCloudBackup } from './backupService';
import type { ListedBackup } from './useBackupState';

const ICONS: Record<BackupKind, IconName> = {
  recovery: 'shield-checkmark',
  passphrase: 'lock-closed',
  account: 'cloud-done',
};

const DAY = { day: 'numeric', month: 'short' } as const;

/** The year is named only where it isn't this one. */
const madeAt = (time: string) =>
  formatDayAndTime(
    time,
    new Date(time).getFullYear() === new Date().getFullYear()
      ? DAY
      : { ...DAY, year: 'numeric' },
  );

type Props = {
  backup: ListedBackup;
  canRestore: boolean;
  onRestore: () => void;
  onDeleted: () => void;
  divider: boolean;
};

export function BackupRow(props: Props) {
  const { backup, canRestore, onRestore, onDeleted, divider } = props;
  const { kind, createdAt, size, path } = backup;
  const theme = useTheme();
  const { t } = useTranslation();
  const [isDeleting, whileDeleting] = useBusy();

  async function remove(): Promise<void> {
    try {
      await deleteCloudBackup(path);
      onDeleted();
    } catch (error) {
      console.warn('[Backup] Could not delete a backup:', error);
      showFailure(t('backup', 'deleteFailed'), error);
    }
  }

  const lock = {
    recovery: t('backup', 'withRecoveryCode'),
    passphrase: t('backup', 'withPassphrase'),
    account: null,
  }[kind];
  return (
    <View testID="backup-row" style={styles.row}>
      <RowTile icon={ICONS[kind]} />
      <View style={styles.texts}>
        <Text style={[styles.when, { color: theme.textPrimary }]}>
          {madeAt(createdAt)}
        </Text>
        <Text style={[styles.about, { color: theme.textSecondary }]}>
          {[leftToRight(formatBytes(size)), lock].filter(Boolean).join(' · ')}
        </Text>
      </View>
      {/* The key of the others lies beside them: whoever has it could have made them. */}
      {kind !== 'account' && (
        <IconButton
          icon="download-outline"
          label={t('backup', 'restore')}
          tint={theme.brand}
          disabled={!canRestore || isDeleting}
          onPress={onRestore}
        />
      )}
      <IconButton
        icon="trash-outline"
        label={t('backup', 'delete')}
        destructive
        busy={isDeleting}
        onPress={() => askToDelete(() => whileDeleting(remove))}
      />
      {divider && <RowDivider />}
    </View>
  );
}

const askToDelete = (remove: () => void) =>
  askFirst({
    title: t('backup', 'deleteTitle'),
    body: t('backup', 'deleteBody'),
    yes: t('backup', 'delete'),
    onYes: remove,
  });

const styles = StyleSheet.create({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    paddingStart: spacing.lg,
    paddingEnd: spacing.sm,
    paddingVertical: spacing.sm,
  },
  texts: { flex: 1, gap: 1, marginStart: spacing.md },
  when: { fontSize: 15.5, fontWeight: '600' },
  about: { fontSize: 13, lineHeight: 18 },
});
