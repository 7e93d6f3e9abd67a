import { Image } from 'expo-image';
import { useMemo } from 'react';

import { type MapTile, TILE_READER } from './mapTiles';

export type MapTilePictureProps = {
  tile: MapTile;
  onLoad: () => void;
  onError: () => void;
};

export function MapTilePicture({ tile, ...events }: MapTilePictureProps) {
  const { url, left, top, size } = tile;
  const source = useMemo(
    () => ({
      uri: url,
      headers: { 'User-Agent': TILE_READER },
      cacheKey: `osm-ua:${url}`,
    }),
    [url],
  );
  return (
    <Image
      source={source}
      contentFit="cover"
      cachePolicy="memory-disk"
      style={{ position: 'absolute', left, top, width: size, height: size }}
      {...events}
    />
  );
}
