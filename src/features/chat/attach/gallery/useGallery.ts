import { useState } from 'react';

import { type GalleryAlbum, loadAlbums, RECENTS } from './albums';
import { useLibraryPages } from './useLibraryPages';
import { usePhotoAccess } from './usePhotoAccess';

/** The phone's photos and videos, for one opening of the sheet around them. */
export function useGallery() {
  const { loadFirstPage, startAnew, recents, ...pages } = useLibraryPages();
  const [album, setAlbum] = useState(RECENTS);
  /** Null until the list is first opened. */
  const [loadedAlbums, setLoadedAlbums] = useState<GalleryAlbum[] | null>(null);
  const [albumsOpen, setAlbumsOpen] = useState(false);

  const access = usePhotoAccess(() => void loadFirstPage(album));

  function toggleAlbums(): void {
    setAlbumsOpen(!albumsOpen);
    if (loadedAlbums) return;
    loadAlbums().then(setLoadedAlbums, () => setLoadedAlbums([]));
  }

  function chooseAlbum(chosen: GalleryAlbum): void {
    setAlbumsOpen(false);
    setAlbum(chosen);
    startAnew();
    void loadFirstPage(chosen);
  }

  return {
    ...access,
    album,
    albums: [recents, ...(loadedAlbums ?? [])],
    areAlbumsLoaded: loadedAlbums !== null,
    albumsOpen,
    closeAlbums: () => setAlbumsOpen(false),
    toggleAlbums,
    chooseAlbum,
    ...pages,
  };
}

export type Gallery = ReturnType<typeof useGallery>;
