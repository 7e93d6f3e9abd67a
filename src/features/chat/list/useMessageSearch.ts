import { useEffect, useState } from 'react';

import { searchAllMessages } from '../../../sync/messageStore';
import { useChatLockStore } from '../lock/chatLock';

const SHORTEST = 2;
const WAIT_MS = 250;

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
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const hits = await searchAllMessages(term, {
        excludeConversationIds: [...locked],
      }).catch(() => NONE);
      if (isCurrent) setFound({ term, locked, hits });
    }, WAIT_MS);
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
