import { useEffect, useState } from 'react';

import type { Message } from '../../../database/records';
import { searchConversationMessages } from '../search/searchMessages';
import { afterPause } from '../../../utils/afterPause';

const PAUSE_MS = 250;
const NOTHING: Message[] = [];

/** `hits`: null while the search for this text runs. */
export type ChatSearch = {
  query: string;
  setQuery: (query: string) => void;
  hits: Message[] | null;
};

/** Looks for a text among the newest messages of the chat. */
export function useChatSearch(conversationId: string): ChatSearch {
  const [query, setQuery] = useState('');
  const wanted = query.trim();
  const [found, setFound] = useState({ wanted: '', hits: NOTHING });

  useEffect(() => {
    if (wanted === '') return;
    const search = () =>
      searchConversationMessages(conversationId, wanted).catch(
        (error: unknown) => {
          console.warn('[Conversation] Search failed:', error);
          return NOTHING;
        },
      );
    return afterPause(PAUSE_MS, search, (hits) => setFound({ wanted, hits }));
  }, [conversationId, wanted]);

  return { query, setQuery, hits: found.wanted === wanted ? found.hits : null };
}
