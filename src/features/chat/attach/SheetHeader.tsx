import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { spacing, typography } from '../../../theme/tokens';
import { HdSwitch } from '../editor/HdSwitch';
import { albumTitle } from './gallery/albums';
import type { Gallery } from './gallery/useGallery';
import { HEADER_HEIGHT } from './sheetPlaces';
import type { Selection } from './useSelection';

type Props = {
  gallery: Gallery;
  selection: Selection;
  hd: boolean;
  onToggleHd: () => void;
  onBack: () => void;
};

/** Over the pictures of the open sheet. */
export function SheetHeader({
  gallery,
  selection: { selecting, selection },
  hd,
  onToggleHd,
  onBack,
}: Props) {
  const theme = useTheme();
  const { t } = useTranslation();
  const { albumsOpen } = gallery;
  const hasWayBack = albumsOpen || selecting;
  const title =
    selection.length > 0 && selecting
      ? t('gallery', 'selectedCount', { count: selection.length })
      : albumTitle(gallery.album);
  return (
    <View style={styles.header}>
      <IconButton
        icon={hasWayBack ? 'arrow-back' : 'close'}
        label={hasWayBack ? t('common', 'back') : t('callSheet', 'close')}
        onPress={onBack}
      />
      <Pressable
        aria-label={t('gallery', 'chooseFolder')}
        accessibilityHint={title}
        aria-expanded={albumsOpen}
        onPress={() => {
          if (!selecting) gallery.toggleAlbums();
        }}
        style={styles.album}
      >
        <Text
          numberOfLines={1}
          style={[styles.title, { color: theme.textPrimary }]}
        >
          {title}
        </Text>
        {!selecting && (
          <Icon
            name={albumsOpen ? 'caret-up' : 'caret-down'}
            size={13}
            color={theme.textSecondary}
          />
        )}
      </Pressable>
      <HdSwitch
        isOn={hd}
        onToggle={onToggleHd}
        color={theme.textPrimary}
        ground={theme.surface}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    height: HEADER_HEIGHT,
    paddingStart: spacing.xs,
    paddingEnd: spacing.lg,
  },
  album: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    height: '100%',
    paddingHorizontal: spacing.sm,
  },
  title: {
    flexShrink: 1,
    fontSize: typography.sizeMd,
    fontWeight: '700',
  },
});
