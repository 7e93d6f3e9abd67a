import { t } from '../../../../i18n';
import { photoLibrary } from '../../../../platform/photoLibrary';
import type { LibraryItem } from '../../../../platform/photoLibrary.types';

export type GalleryAlbum = {
  /** Null for everything. */
  id: string | null;
  title: string;
  /** Null until it is counted. */
  count: number | null;
  /** Its newest picture. */
  cover: LibraryItem | null;
};

export const RECENTS: GalleryAlbum = {
  id: null,
  title: 'Recents',
  count: null,
  cover: null,
};

export const albumTitle = ({ id, title }: GalleryAlbum): string =>
  id === null ? t('misc', 'recents') : title;

/** Those with photos or videos: the camera's first, then the fullest. */
export async function loadAlbums(): Promise<GalleryAlbum[]> {
  const albums = await Promise.all(
    (await photoLibrary.albumsAsync()).map(async ({ id, title }) => {
      const page = await photoLibrary.pageAsync({ albumId: id, limit: 1 });
      return { id, title, count: page.total, cover: page.items[0] ?? null };
    }),
  );
  const rank = ({ title, count }: (typeof albums)[number]) =>
    title === 'Camera' ? Infinity : count;
  return albums
    .filter(({ count }) => count > 0)
    .sort((one, other) =>
      rank(one) === rank(other) ? 0 : rank(other) - rank(one),
    );
}
