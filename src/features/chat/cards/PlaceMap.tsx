import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { LeftToRight } from '../../../components/LeftToRight';
import { t } from '../../../i18n';
import { coordinatesOf, type Place } from '../../../media/locationService';
import { useTheme } from '../../../theme/ThemeProvider';
import { palette, radius } from '../../../theme/tokens';
import { leftToRight } from '../../../utils/leftToRight';
import { MAP_SIZE } from '../bubbles/tileSize';
import { MapTilePicture } from './MapTilePicture';
import { MAP_ATTRIBUTION, mapTiles } from './mapTiles';

type Props = {
  /** Null for one that can't be read: no map shows it. */
  place: Pick<Place, 'lat' | 'lng'> | null;
  /** Somebody who is moving, and not a place. */
  isLive: boolean;
  isInSight: boolean;
};

/** These are at hand, and make no request. */
const loaded = new Set<string>();

/** A place on a small map that doesn't move under the finger. */
export function PlaceMap({ place, isLive, isInSight }: Props) {
  const theme = useTheme();
  const [hasFailed, setHasFailed] = useState(false);
  const [wasSeen, setWasSeen] = useState(isInSight);
  if (isInSight && !wasSeen) setWasSeen(true);
  if (!place || hasFailed)
    return (
      <View
        style={[
          styles.map,
          styles.plain,
          { backgroundColor: theme.surfaceRaised },
        ]}
      >
        <Icon name="map-outline" size={28} color={theme.textSecondary} />
        {place && (
          <Text style={[styles.coordinates, { color: theme.textSecondary }]}>
            {leftToRight(coordinatesOf(place))}
          </Text>
        )}
      </View>
    );
  const tiles = mapTiles(place.lat, place.lng, MAP_SIZE.width, MAP_SIZE.height);
  return (
    <LeftToRight style={styles.map}>
      {tiles
        .filter(({ url }) => wasSeen || loaded.has(url))
        .map((tile) => (
          <MapTilePicture
            key={tile.key}
            tile={tile}
            onLoad={() => loaded.add(tile.url)}
            onError={() => setHasFailed(true)}
          />
        ))}
      {isLive ? (
        <View
          style={[styles.halo, { backgroundColor: `${palette.brand600}38` }]}
        >
          <View style={styles.dot} />
        </View>
      ) : (
        <View style={styles.pin}>
          <Icon name="location" size={PIN} color={palette.brand600} />
        </View>
      )}
      {isLive && (
        <View style={styles.badge}>
          <Text style={styles.badgeText}>
            {t('bubble', 'live').toUpperCase()}
          </Text>
        </View>
      )}
      <Text style={styles.attribution}>{MAP_ATTRIBUTION}</Text>
    </LeftToRight>
  );
}

const PIN = 38;
const HALO = 44;
const DOT = 18;

const atCentre = (width: number, height = width) =>
  ({
    position: 'absolute',
    left: (MAP_SIZE.width - width) / 2,
    top: (MAP_SIZE.height - height) / 2,
    width,
    height,
  }) as const;

const styles = StyleSheet.create({
  map: { ...MAP_SIZE, overflow: 'hidden', backgroundColor: '#E9E5DC' },
  plain: { alignItems: 'center', justifyContent: 'center', gap: 6 },
  coordinates: { fontSize: 13, fontVariant: ['tabular-nums'] },
  halo: {
    ...atCentre(HALO),
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: HALO / 2,
  },
  dot: {
    width: DOT,
    height: DOT,
    borderRadius: DOT / 2,
    borderWidth: 3,
    borderColor: '#FFFFFF',
    backgroundColor: palette.brand600,
  },
  // Its tip, which ends a little above the edge, is at the centre.
  pin: { ...atCentre(PIN), top: MAP_SIZE.height / 2 - PIN * 0.94 },
  badge: {
    position: 'absolute',
    left: 8,
    top: 8,
    paddingHorizontal: 8,
    borderRadius: radius.pill,
    backgroundColor: palette.danger,
  },
  badgeText: {
    color: '#FFFFFF',
    fontSize: 11,
    lineHeight: 18,
    fontWeight: '700',
  },
  attribution: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    paddingHorizontal: 5,
    borderTopLeftRadius: 5,
    backgroundColor: 'rgba(255,255,255,0.8)',
    color: '#33343C',
    fontSize: 9,
    lineHeight: 14,
  },
});
