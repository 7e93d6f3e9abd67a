import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../../components/Icon';
import { Pressable } from '../../../../components/Pressable';
import { useTranslation } from '../../../../i18n';
import type { LibraryItem } from '../../../../platform/photoLibrary.types';
import { clockOf } from './grid';
import { LibraryPicture } from './LibraryPicture';

const LONG_PRESS_MS = 260;

type Props = {
  asset: LibraryItem;
  size: number;
  /** Its place in the selection; 0 when it isn't selected. */
  number: number;
  selecting: boolean;
  /** Colours. */
  placeholder: string;
  brand: string;
  onTap: (item: LibraryItem) => void;
  onLongPress: (item: LibraryItem) => void;
};

/** One picture of the grid. */
export const GalleryCell = memo(function GalleryCell({
  asset,
  size,
  number,
  selecting,
  placeholder,
  brand,
  onTap,
  onLongPress,
}: Props) {
  const { t } = useTranslation();
  const isVideo = asset.mediaType === 'video';
  const isSelected = number > 0;
  const isGif = /\.gif$/i.test(asset.filename);
  const sign = isVideo ? clockOf(asset.duration) : isGif ? 'GIF' : null;
  return (
    <Pressable
      aria-label={t('preview', isVideo ? 'video' : 'photo')}
      accessibilityHint={[sign, number || null].filter(Boolean).join(', ')}
      aria-selected={isSelected}
      delayLongPress={LONG_PRESS_MS}
      onPress={() => onTap(asset)}
      onLongPress={() => onLongPress(asset)}
      style={({ pressed }) => [
        styles.cell,
        { width: size, height: size, backgroundColor: placeholder },
        pressed && styles.pressed,
      ]}
    >
      <LibraryPicture item={asset} />
      {isSelected && <View style={styles.shade} />}
      {sign && (
        <View style={styles.badge}>
          {isVideo && <Icon name="videocam" size={12} color="#FFFFFF" />}
          <Text style={styles.badgeText}>{sign}</Text>
        </View>
      )}
      {(selecting || isSelected) && (
        <View
          style={[
            styles.mark,
            isSelected && { backgroundColor: brand, borderColor: '#FFFFFF' },
          ]}
        >
          {isSelected && <Text style={styles.number}>{number}</Text>}
        </View>
      )}
    </Pressable>
  );
});

const styles = StyleSheet.create({
  cell: { overflow: 'hidden' },
  pressed: { opacity: 0.8 },
  shade: {
    ...StyleSheet.absoluteFill,
    backgroundColor: 'rgba(0,0,0,0.28)',
  },
  badge: {
    position: 'absolute',
    bottom: 4,
    start: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
    paddingHorizontal: 5,
    paddingVertical: 1,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  badgeText: {
    color: '#FFFFFF',
    fontSize: 11,
    lineHeight: 15,
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
  mark: {
    position: 'absolute',
    top: 5,
    end: 5,
    width: 22,
    height: 22,
    borderRadius: 11,
    borderWidth: 1.5,
    borderColor: 'rgba(255,255,255,0.9)',
    backgroundColor: 'rgba(0,0,0,0.22)',
    alignItems: 'center',
    justifyContent: 'center',
  },
  number: {
    color: '#FFFFFF',
    fontSize: 11,
    lineHeight: 15,
    fontWeight: '700',
  },
});
