import { useEffect, useState } from 'react';

import { useChatLockStore } from '../../../services/chatLock';
import { afterPause } from '../../../utils/afterPause';
import { searchAllMessages } from '../search/searchMessages';

const SHORTEST = 2;
const PAUSE_MS = 250;

export type MessageHit = Awaited<ReturnType<typeof searchAllMessages>>[number];

const NONE: MessageHit[] = [];

type Search = { hits: MessageHit[]; isSearching: boolean };

/** Messages that hold the text, from all chats but the locked ones. */
export function useMessageSearch(query: string): Search {
  const term = query.trim();
  const locked = useChatLockStore((state) => state.locked);
  const isReady = useChatLockStore((state) => state.loaded);
  const isWanted = isReady && term.length >= SHORTEST;
  const [found, setFound] = useState({ term: '', locked, hits: NONE });

  useEffect(() => {
    if (!isWanted) return;
    const search = () =>
      searchAllMessages(term, { excludeConversationIds: [...locked] }).catch(
        (error: unknown) => {
          console.warn('[Chats] Search failed:', error);
          return NONE;
        },
      );
    return afterPause(PAUSE_MS, search, (hits) =>
      setFound({ term, locked, hits }),
    );
  }, [isWanted, term, locked]);

  // A chat may have been locked since.
  const isFresh = isWanted && found.term === term && found.locked === locked;
  return {
    hits: isFresh ? found.hits : NONE,
    isSearching: isWanted && !isFresh,
  };
}
