import type { Ref } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';

import { Card } from '../../components/Card';
import { RetryNote } from '../../components/RetryNote';
import { RowText } from '../../components/RowText';
import { RowTile } from '../../components/RowTile';
import { SectionHeader } from '../../components/SectionHeader';
import { Waiting } from '../../components/Waiting';
import { useTranslation } from '../../i18n';
import { spacing, typography } from '../../theme/tokens';
import { BackupRow } from './BackupRow';
import { RecoveryCodeField } from './RecoveryCodeField';
import { type ListedBackup, needsCode } from './useBackupState';

type Props = {
  /** Null while nobody knows. */
  backups: ListedBackup[] | null;
  hasFailed: boolean;
  onRetry: () => void;
  canRestore: boolean;
  onRestore: (backup: ListedBackup) => void;
  onDeleted: (backup: ListedBackup) => void;
  /** For backups that another phone has made. */
  code: string;
  onCode: (code: string) => void;
  codeField: Ref<TextInput>;
};

export function PreviousBackups({
  backups,
  hasFailed,
  onRetry,
  canRestore,
  onRestore,
  onDeleted,
  code,
  onCode,
  codeField,
}: Props) {
  const { t } = useTranslation();
  return (
    <View>
      <SectionHeader title={t('backup', 'previousHeading')} />
      <View style={styles.parts}>
        {backups?.some(needsCode) && (
          <RecoveryCodeField
            ref={codeField}
            testID="backup-code"
            value={code}
            onChangeText={onCode}
          />
        )}
        <Card>
          {backups?.map((backup, index) => (
            <BackupRow
              key={backup.path}
              backup={backup}
              canRestore={canRestore}
              onRestore={() => onRestore(backup)}
              onDeleted={() => onDeleted(backup)}
              divider={index < backups.length - 1}
            />
          ))}
          {backups?.length === 0 && (
            <View style={styles.none}>
              <RowTile icon="cloud-outline" />
              <RowText
                label={t('backup', 'noBackups')}
                labelSize={typography.sizeMd}
                description={t('backup', 'noBackupsBody')}
              />
            </View>
          )}
          {backups === null && (
            <View style={styles.unknown}>
              {hasFailed ? (
                <RetryNote text={t('backup', 'loadFailed')} onRetry={onRetry} />
              ) : (
                <Waiting />
              )}
            </View>
          )}
        </Card>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  parts: { gap: spacing.md },
  none: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.lg,
  },
  unknown: { minHeight: 110 },
});
