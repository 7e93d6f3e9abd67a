import { useEffect, useState } from 'react';

import { useChatLockStore } from '../../../services/chatLock';
import { type MessageHit, searchAllMessages } from '../search/searchMessages';

const SHORTEST = 2;
const PAUSE_MS = 250;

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
    let isCurrent = true;
    const show = (hits: MessageHit[], isWhole: boolean) =>
      setFound((known) => {
        // What the same words found before stays until all is known anew.
        const isKnown = known.term === term && known.locked === locked;
        const isMore = hits.length > (isKnown ? known.hits.length : 0);
        return isWhole || isMore ? { term, locked, hits } : known;
      });
    async function search() {
      let hits = NONE;
      try {
        const excludeConversationIds = [...locked];
        for await (hits of searchAllMessages(term, {
          excludeConversationIds,
        })) {
          if (!isCurrent) return;
          show(hits, false);
        }
      } catch (error) {
        console.warn('[Chats] Search failed:', error);
      }
      if (isCurrent) show(hits, true);
    }
    const timer = setTimeout(search, PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [isWanted, term, locked]);

  // A chat may have been locked since.
  const isFresh = isWanted && found.term === term && found.locked === locked;
  return {
    hits: isFresh ? found.hits : NONE,
    isSearching: isWanted && !isFresh,
  };
}
