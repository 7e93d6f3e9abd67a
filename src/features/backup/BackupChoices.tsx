import { useFocusEffect } from 'expo-router/react-navigation';
import { useCallback, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { SelectRow } from '../../components/SelectRow';
import { SettingsSection } from '../../components/SettingsSection';
import { ToggleRow } from '../../components/ToggleRow';
import { getLocalMediaBytes } from '../../database/dao/mediaBackupDao';
import { useTranslation } from '../../i18n';
import { formatBytes } from '../../media/formats';
import { useTheme } from '../../theme/ThemeProvider';
import { spacing } from '../../theme/tokens';
import { leftToRight } from '../../utils/leftToRight';
import {
  type BackupSettings,
  setBackupFrequency,
  setBackupNetwork,
  setBackupScope,
  setIncludeVideos,
} from './backupSettings';
import { restoreBackedUpMediaIfPending } from './mediaBackup';

type Props = {
  settings: BackupSettings;
  /** Shown at once; `stored` tells how it went. */
  onChange: (change: Partial<BackupSettings>, stored: Promise<void>) => void;
};

export function BackupChoices({ settings, onChange }: Props) {
  const { t } = useTranslation();
  const { frequency, network, scope, includeVideos } = settings;
  return (
    <SettingsSection title={t('backup', 'settingsHeading')}>
      <SelectRow
        label={t('backup', 'frequency')}
        value={frequency}
        options={[
          { value: 'daily', label: t('backup', 'freqDaily') },
          { value: 'weekly', label: t('backup', 'freqWeekly') },
          { value: 'monthly', label: t('backup', 'freqMonthly') },
          { value: 'manual', label: t('backup', 'freqManual') },
          { value: 'off', label: t('backup', 'freqOff') },
        ]}
        onSelect={(value) =>
          onChange({ frequency: value }, setBackupFrequency(value))
        }
      />
      <SelectRow
        label={t('backup', 'network')}
        value={network}
        options={[
          { value: 'wifi', label: t('backup', 'wifiOnly') },
          { value: 'any', label: t('backup', 'anyNetwork') },
        ]}
        onSelect={(value) =>
          onChange(
            { network: value },
            // Files of a restored backup may have waited for it.
            setBackupNetwork(value).then(
              () => void restoreBackedUpMediaIfPending(),
            ),
          )
        }
      />
      <SelectRow
        label={t('backup', 'scope')}
        value={scope}
        options={[
          { value: 'chats', label: t('backup', 'scopeChats') },
          { value: 'media', label: t('backup', 'scopeMedia') },
        ]}
        onSelect={(value) => onChange({ scope: value }, setBackupScope(value))}
      />
      <ScopeHint {...settings} />
      {scope === 'media' && (
        <ToggleRow
          testID="include-videos"
          label={t('backup', 'includeVideos')}
          description={t('backup', 'includeVideosHint')}
          value={includeVideos}
          onValueChange={(value) =>
            onChange({ includeVideos: value }, setIncludeVideos(value))
          }
        />
      )}
    </SettingsSection>
  );
}

/** What goes along, and how much that is. */
function ScopeHint({ scope, includeVideos }: BackupSettings) {
  const theme = useTheme();
  const { t } = useTranslation();
  const [bytes, setBytes] = useState<number | null>(null);
  useFocusEffect(
    useCallback(() => {
      if (scope !== 'media') return;
      let isWanted = true;
      getLocalMediaBytes(includeVideos).then(
        (total) => isWanted && setBytes(total.bytes),
        (error) => console.warn('[Backup] Could not add up the files:', error),
      );
      return () => {
        isWanted = false;
      };
    }, [scope, includeVideos]),
  );
  const size = bytes !== null && leftToRight(formatBytes(bytes));
  return (
    <View style={styles.hint}>
      <Text style={[styles.text, { color: theme.textSecondary }]}>
        {scope === 'chats'
          ? t('backup', 'chatsHint')
          : [
              t('backup', 'mediaHint'),
              size && t('backup', 'mediaSize', { size }),
            ]
              .filter(Boolean)
              .join(' ')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  hint: { paddingHorizontal: spacing.lg, paddingBottom: spacing.md },
  text: { fontSize: 13, lineHeight: 19 },
});
