import { useRef, useState } from 'react';

import { photoLibrary } from '../../../../platform/photoLibrary';
import type { LibraryItem } from '../../../../platform/photoLibrary.types';
import { type GalleryAlbum, RECENTS } from './albums';
import { reportGallery } from './reportGallery';

const GALLERY_PAGE_SIZE = 60;

type Paging = {
  albumId: string | null;
  /** Null when nothing follows. */
  next: string | null;
  isLoading: boolean;
};

/** The items of one album, page by page as the grid asks for them. */
export function useLibraryPages() {
  const [items, setItems] = useState<LibraryItem[]>([]);
  const [isFirstLoading, setIsFirstLoading] = useState(true);
  const [recents, setRecents] = useState(RECENTS);
  // Another album makes another record, which drops answers for the old one.
  const paging = useRef<Paging>({
    albumId: null,
    next: null,
    isLoading: false,
  });

  async function loadFirstPage({ id }: GalleryAlbum): Promise<void> {
    const current: Paging = { albumId: id, next: null, isLoading: true };
    paging.current = current;
    const isReplaced = () => paging.current !== current;
    try {
      const page = await photoLibrary.pageAsync({
        albumId: id,
        limit: GALLERY_PAGE_SIZE,
      });
      if (isReplaced()) return;
      current.next = page.next;
      setItems(page.items);
      if (id === null) {
        setRecents({
          ...RECENTS,
          count: page.total,
          cover: page.items[0] ?? null,
        });
        if (page.items.length === 0)
          reportGallery('access granted but no photos found');
      }
    } catch (error) {
      reportGallery('photos could not be read', error);
      if (isReplaced()) return;
      setItems([]);
    }
    current.isLoading = false;
    setIsFirstLoading(false);
  }

  async function loadNextPage(): Promise<void> {
    const { current } = paging;
    const { albumId, next, isLoading } = current;
    if (next === null || isLoading) return;
    current.isLoading = true;
    const page = await photoLibrary
      .pageAsync({ albumId, limit: GALLERY_PAGE_SIZE, from: next })
      .catch(() => ({ items: [], next: null }));
    if (paging.current !== current) return;
    current.next = page.next;
    current.isLoading = false;
    // A photo taken meanwhile moves the others, and so one comes twice.
    setItems((shown) => {
      const ids = new Set(shown.map(({ id }) => id));
      const fresh = page.items.filter(({ id }) => !ids.has(id));
      return fresh.length === 0 ? shown : [...shown, ...fresh];
    });
  }

  function startAnew(): void {
    setItems([]);
    setIsFirstLoading(true);
  }

  return {
    items,
    isFirstLoading,
    recents,
    loadFirstPage,
    loadNextPage,
    startAnew,
  };
}
