import { useEffect, useState } from 'react';

import { getProfileNamesByIds } from '../../../database/dao/profilesDao';
import type { ConversationPreview } from '../../../database/records';
import { type Typists, useTypingStore } from '../../../sync/presence';
import { firstWord } from '../../../utils/firstWord';

type Typist = {
  state: Typists[string];
  /** Only where it isn't clear who it is. */
  name: string | null;
};

/** Who writes in the chat right now; null when nobody does. */
export function useTypist(chat: ConversationPreview): Typist | null {
  const typists = useTypingStore(
    (state) => state.typingByConversation[chat.id],
  );
  const [userId, state] = Object.entries(typists ?? {})[0] ?? [];
  const [known, setKnown] = useState({ userId: '', name: '' });
  const unnamed = chat.kind === 'group' ? userId : undefined;

  useEffect(() => {
    if (unnamed === undefined) return;
    let isCurrent = true;
    getProfileNamesByIds([unnamed])
      .then((names) => {
        const name = firstWord(names.get(unnamed) ?? '');
        if (isCurrent) setKnown({ userId: unnamed, name });
      })
      .catch(() => undefined);
    return () => {
      isCurrent = false;
    };
  }, [unnamed]);

  if (!state) return null;
  return { state, name: known.userId === unnamed ? known.name : null };
}
