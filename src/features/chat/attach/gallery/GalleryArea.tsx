import { StyleSheet, Text } from 'react-native';

import { Icon } from '../../../../components/Icon';
import { PressableRow } from '../../../../components/PressableRow';
import { useTranslation } from '../../../../i18n';
import type { IconName } from '../../../../theme/iconName';
import { useTheme } from '../../../../theme/ThemeProvider';
import { spacing, typography } from '../../../../theme/tokens';
import { GalleryGrid, type GalleryGridProps } from './GalleryGrid';
import { IS_PLAY_BUILD } from './photoAccess';

/** The phone's pictures, or what stands in the way of them. */
export function GalleryArea(props: GalleryGridProps) {
  const { t } = useTranslation();
  const { photoAccess, allowPhotos } = props.gallery;
  switch (photoAccess) {
    case 'checking':
      return null;
    case 'all':
    case 'some':
      return <GalleryGrid {...props} />;
    case 'denied':
      return (
        <Notice
          icon="images-outline"
          text={t('attach', 'allow')}
          onPress={() => void allowPhotos()}
        />
      );
    case 'old-build':
      return (
        <Notice
          icon="information-circle-outline"
          text={t('gallery', IS_PLAY_BUILD ? 'updateFromPlay' : 'installNew')}
        />
      );
  }
}

type NoticeProps = { icon: IconName; text: string; onPress?: () => void };

function Notice({ icon, text, onPress }: NoticeProps) {
  const theme = useTheme();
  return (
    <PressableRow onPress={onPress} style={styles.notice}>
      <Icon name={icon} size={22} color={theme.brand} />
      <Text style={[styles.text, { color: theme.textPrimary }]}>{text}</Text>
      {onPress && (
        <Icon name="chevron-forward" size={18} color={theme.textTertiary} />
      )}
    </PressableRow>
  );
}

const styles = StyleSheet.create({
  notice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: 56,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  text: { flex: 1, fontSize: typography.sizeSm, lineHeight: 20 },
});
