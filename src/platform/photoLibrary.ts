import {
  getAlbumsAsync,
  getAssetsAsync,
  getPermissionsAsync,
  type GranularPermission,
  requestPermissionsAsync,
} from 'expo-media-library/legacy';

import type { PhotoLibrary } from './photoLibrary.types';

const READ_AND_WRITE = false;
const KINDS: GranularPermission[] = ['photo', 'video'];

/** The library puts paths into its addresses as they are, with spaces and `#`. */
const asAddress = (uri: string): string =>
  encodeURI(uri).replace(/[#?]/g, encodeURIComponent);

export const photoLibrary: PhotoLibrary = {
  readAccessAsync: () => getPermissionsAsync(READ_AND_WRITE, KINDS),
  requestAccessAsync: () => requestPermissionsAsync(READ_AND_WRITE, KINDS),
  async pageAsync({ albumId, limit, from }) {
    const page = await getAssetsAsync({
      first: limit,
      after: from,
      album: albumId ?? undefined,
      mediaType: KINDS,
      sortBy: [['default', false]],
    });
    return {
      items: page.assets.map((asset) => ({
        id: asset.id,
        uri: asAddress(asset.uri),
        filename: asset.filename ?? '',
        mediaType: asset.mediaType === 'video' ? 'video' : 'photo',
        width: asset.width,
        height: asset.height,
        duration: asset.duration,
      })),
      next: page.hasNextPage ? page.endCursor : null,
      total: page.totalCount,
    };
  },
  async albumsAsync() {
    const albums = await getAlbumsAsync({ includeSmartAlbums: true });
    return albums.map(({ id, title }) => ({ id, title }));
  },
  fileAsync: async ({ uri }) => uri,
  thumbnailAsync: async () => null,
};
