import { useEffect, useEffectEvent, useRef, useState } from 'react';

import { useStableCallback } from '../../../components/useStableCallback';
import { t } from '../../../i18n';
import {
  type GifResult,
  GifSearchUnavailableError,
  searchGifs,
} from '../../../media/gifs';

const AFTER_TYPING_MS = 350;

type Found = {
  /** Pages in their order. */
  results: GifResult[];
  /** What they were found by. */
  query: string;
  /** Null when there are no more. */
  nextOffset: number | null;
};

const NOTHING: Found = { results: [], query: '', nextOffset: null };

const tellOf = (error: unknown): string =>
  error instanceof GifSearchUnavailableError
    ? t('picker', 'notSwitchedOn')
    : `${t('picker', 'loadFailed')} ${t('chat', 'checkConnection')}`;

/** What is popular may have moved from one page to the next meanwhile. */
function joined(shown: GifResult[], more: GifResult[]): GifResult[] {
  const known = new Set(shown.map(({ id }) => id));
  return [...shown, ...more.filter(({ id }) => !known.has(id))];
}

/** Follows what is typed. An answer that came too late changes nothing. */
export function useGifSearch() {
  const [query, setQuery] = useState('');
  const [found, setFound] = useState(NOTHING);
  const [isLoading, setIsLoading] = useState(true);
  const [error, setError] = useState<string | null>(null);
  const latest = useRef(0);

  async function ask(offset: number): Promise<void> {
    latest.current += 1;
    const request = latest.current;
    setIsLoading(true);
    setError(null);
    try {
      const page = await searchGifs(query, offset);
      if (request !== latest.current) return;
      setFound(({ results }) => ({
        results: offset === 0 ? page.results : joined(results, page.results),
        query,
        nextOffset: page.nextOffset,
      }));
    } catch (failure) {
      if (request !== latest.current) return;
      setError(tellOf(failure));
      if (offset === 0) setFound({ ...NOTHING, query });
    }
    setIsLoading(false);
  }

  const askAnew = useEffectEvent(() => void ask(0));
  useEffect(() => {
    const timer = setTimeout(askAnew, query === '' ? 0 : AFTER_TYPING_MS);
    return () => clearTimeout(timer);
  }, [query]);

  return {
    query,
    setQuery,
    found,
    isLoading,
    error,
    retry: () => void ask(0),
    loadMore: useStableCallback(() => {
      if (!isLoading && !error && found.nextOffset) void ask(found.nextOffset);
    }),
  };
}
