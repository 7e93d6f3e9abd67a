import { StyleSheet, Text } from 'react-native';

import { useTranslation } from '../i18n';
import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Sheet } from './Sheet';
import { SheetRow } from './SheetRow';

export type PhotoSource = 'camera' | 'library' | 'remove';

type Props = {
  visible: boolean;
  onClose: () => void;
  /** Called after `onClose`. */
  onChoose: (source: PhotoSource) => void;
  /** Whether there is a photo to take away. */
  canRemove?: boolean;
  /** "Profile photo" unless given. */
  title?: string;
  /** Where a screen calls the choices something else. */
  words?: { camera: string; library: string; cancel: string };
};

/** Asks where a photo comes from. */
export function PhotoSourceSheet({
  visible,
  onClose,
  onChoose,
  canRemove = false,
  title,
  words,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const heading = title ?? t('accountScreen', 'profilePhoto');
  const row = (source: PhotoSource, icon: IconName, label: string) => (
    <SheetRow
      disc
      icon={icon}
      label={label}
      destructive={source === 'remove'}
      onPress={() => {
        onClose();
        onChoose(source);
      }}
    />
  );
  return (
    <Sheet
      visible={visible}
      label={heading}
      onClose={onClose}
      header={
        <Text
          role="heading"
          style={[
            styles.title,
            { color: theme.textPrimary, fontSize: typography.sizeLg },
          ]}
        >
          {heading}
        </Text>
      }
    >
      {row(
        'camera',
        'camera-outline',
        words?.camera ?? t('sheets', 'takePhoto'),
      )}
      {row(
        'library',
        'images-outline',
        words?.library ?? t('sheets', 'chooseLibrary'),
      )}
      {canRemove &&
        row('remove', 'trash-outline', t('accountScreen', 'removePhoto'))}
      {words && (
        <SheetRow disc icon="close" label={words.cancel} onPress={onClose} />
      )}
    </Sheet>
  );
}

const styles = StyleSheet.create({
  title: { fontWeight: '800', paddingHorizontal: spacing.xl },
});
