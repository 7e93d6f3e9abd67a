import { useCallback, useEffect, useMemo, useRef } from 'react';
import {
  type FlatList,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import {
  GestureDetector,
  type NativeGesture,
} from 'react-native-gesture-handler';
import Animated, {
  type SharedValue,
  useAnimatedScrollHandler,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { useStableCallback } from '../../../../components/useStableCallback';
import { Waiting } from '../../../../components/Waiting';
import { useTranslation } from '../../../../i18n';
import type { LibraryItem } from '../../../../platform/photoLibrary.types';
import { useTheme } from '../../../../theme/ThemeProvider';
import { typography } from '../../../../theme/tokens';
import { GalleryCell } from './GalleryCell';
import { CELL_GAP, cellSize, galleryColumns } from './grid';
import type { Gallery } from './useGallery';
import { usePullable } from './usePullable';

/** How many are loaded beyond the one that is seen. */
const SCREENS_AHEAD = 1.5;
/** Below the last row. */
const SPACE = { plain: 24, withSendBar: 110 };

export type GalleryGridProps = {
  gallery: Gallery;
  width: number;
  /** In the order chosen. */
  selection: readonly LibraryItem[];
  selecting: boolean;
  onTap: (item: LibraryItem) => void;
  onLongPress: (item: LibraryItem) => void;
  /** Only then does it scroll; otherwise it stands at its top. */
  expanded: boolean;
  /** Follows the place of the grid. */
  scrollY: SharedValue<number>;
  /** For a drag of the sheet that runs beside the scrolling. */
  scrollGesture: NativeGesture;
};

/** The pictures of the present album. */
export function GalleryGrid({
  gallery,
  width,
  selection,
  selecting,
  onTap,
  onLongPress,
  expanded,
  scrollY,
  scrollGesture,
}: GalleryGridProps) {
  const theme = useTheme();
  const { bottom } = useSafeAreaInsets();
  const list = useRef<FlatList<LibraryItem>>(null);
  const columns = galleryColumns(width);
  const size = cellSize(width);
  const row = size + CELL_GAP;
  const numbers = useMemo(
    () => new Map(selection.map(({ id }, index) => [id, index + 1])),
    [selection],
  );

  const albumId = gallery.album.id;
  useEffect(() => {
    list.current?.scrollToOffset({ offset: 0, animated: false });
  }, [expanded, albumId]);

  // The list itself asks only when its height changes, which the first rows of an
  // empty one don't do.
  const windowHeight = useWindowDimensions().height;
  const isShort =
    Math.ceil(gallery.items.length / columns) * row <
    windowHeight * (1 + SCREENS_AHEAD);
  const loadNextPage = useStableCallback(() => void gallery.loadNextPage());
  useEffect(() => {
    if (isShort) loadNextPage();
  }, [isShort, gallery.items, loadNextPage]);

  const onScroll = useAnimatedScrollHandler(({ contentOffset }) => {
    scrollY.set(contentOffset.y);
  });
  const pullable = usePullable(scrollY);

  const renderItem = useCallback(
    ({ item }: { item: LibraryItem }) => (
      <GalleryCell
        asset={item}
        size={size}
        number={numbers.get(item.id) ?? 0}
        selecting={selecting}
        placeholder={theme.surfaceRaised}
        brand={theme.brand}
        onTap={onTap}
        onLongPress={onLongPress}
      />
    ),
    [size, numbers, selecting, theme, onTap, onLongPress],
  );

  return (
    <GestureDetector gesture={scrollGesture}>
      <Animated.FlatList
        // A list can't change its columns.
        key={columns}
        ref={list}
        data={gallery.items}
        keyExtractor={({ id }) => id}
        renderItem={renderItem}
        numColumns={columns}
        columnWrapperStyle={styles.row}
        getItemLayout={(_, index) => ({
          length: row,
          offset: row * index,
          index,
        })}
        initialNumToRender={4}
        maxToRenderPerBatch={3}
        windowSize={7}
        removeClippedSubviews
        onEndReached={loadNextPage}
        onEndReachedThreshold={SCREENS_AHEAD}
        onScroll={onScroll}
        scrollEventThrottle={16}
        scrollEnabled={expanded}
        showsVerticalScrollIndicator={expanded}
        overScrollMode="never"
        bounces={false}
        ListEmptyComponent={
          <NothingHere key={albumId} isLoading={gallery.isFirstLoading} />
        }
        contentContainerStyle={[
          styles.content,
          {
            paddingBottom:
              bottom + (selection.length > 0 ? SPACE.withSendBar : SPACE.plain),
          },
          pullable,
        ]}
        style={styles.list}
      />
    </GestureDetector>
  );
}

function NothingHere({ isLoading }: { isLoading: boolean }) {
  const theme = useTheme();
  const { t } = useTranslation();
  return (
    <View style={styles.empty}>
      {isLoading ? (
        <Waiting />
      ) : (
        <Text style={[styles.emptyText, { color: theme.textSecondary }]}>
          {t('attach', 'empty')}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  content: { flexGrow: 1 },
  row: { gap: CELL_GAP, marginBottom: CELL_GAP },
  empty: { paddingVertical: 40, alignItems: 'center' },
  emptyText: { fontSize: typography.sizeSm, textAlign: 'center' },
});
