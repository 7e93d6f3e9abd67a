import {
  ActivityIndicator,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Icon } from '../../../../components/Icon';
import { Pressable } from '../../../../components/Pressable';
import { useTheme } from '../../../../theme/ThemeProvider';
import { radius, spacing, typography } from '../../../../theme/tokens';
import { formatCount } from '../../../../utils/digits';
import { albumTitle, type GalleryAlbum } from './albums';
import { LibraryPicture } from './LibraryPicture';
import type { Gallery } from './useGallery';

const COVER = 64;

/** Covers the grid while an album is being chosen. */
export function AlbumList({ gallery }: { gallery: Gallery }) {
  const theme = useTheme();
  const { bottom } = useSafeAreaInsets();
  return (
    <ScrollView
      style={{ backgroundColor: theme.surface }}
      contentContainerStyle={{ paddingBottom: bottom + spacing.lg }}
    >
      {gallery.albums.map((album) => (
        <AlbumRow
          key={album.id ?? 'recents'}
          album={album}
          active={album.id === gallery.album.id}
          onPress={() => gallery.chooseAlbum(album)}
        />
      ))}
      {!gallery.areAlbumsLoaded && (
        <ActivityIndicator color={theme.brand} style={styles.spinner} />
      )}
    </ScrollView>
  );
}

type RowProps = { album: GalleryAlbum; active: boolean; onPress: () => void };

function AlbumRow({ album, active, onPress }: RowProps) {
  const theme = useTheme();
  return (
    <Pressable
      aria-selected={active}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        (pressed || active) && { backgroundColor: theme.surfaceRaised },
      ]}
    >
      <View style={[styles.cover, { backgroundColor: theme.surfaceRaised }]}>
        {album.cover && <LibraryPicture item={album.cover} />}
      </View>
      <View style={styles.texts}>
        <Text
          numberOfLines={1}
          style={[styles.title, { color: theme.textPrimary }]}
        >
          {albumTitle(album)}
        </Text>
        <Text style={[styles.count, { color: theme.textSecondary }]}>
          {album.count !== null && formatCount(album.count)}
        </Text>
      </View>
      {active && <Icon name="checkmark" size={22} color={theme.brand} />}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.xs,
  },
  cover: {
    width: COVER,
    height: COVER,
    borderRadius: radius.sm,
    overflow: 'hidden',
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { fontSize: typography.sizeMd, fontWeight: '600' },
  count: { fontSize: typography.sizeXs },
  spinner: { marginVertical: spacing.lg },
});
