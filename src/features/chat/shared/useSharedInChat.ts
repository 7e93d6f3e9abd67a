import { useEffect, useMemo, useState } from 'react';

import {
  listSharedFiles,
  type SharedFile,
} from '../../../database/dao/attachmentsDao';
import { followChat } from '../../../services/chatChanges';
import { coalesced } from '../../../utils/coalesced';
import { reuseItems } from '../../../utils/reuse';
import {
  type ConversationLink,
  getConversationLinks,
} from '../text/conversationLinks';
import { sortFiles } from './sharedFiles';

const DRAWING_MS = 120;

/** The newest first. Links are known later: each text is opened to find them. */
export type SharedInChat = {
  media: SharedFile[];
  documents: SharedFile[];
  links: ConversationLink[] | null;
};

export const NOTHING_SHARED: SharedInChat = {
  media: [],
  documents: [],
  links: [],
};

/** Null until it is read. The chat stays the same as long as the component does. */
export function useSharedInChat(conversationId: string): SharedInChat | null {
  const [files, setFiles] = useState<SharedFile[] | null>(null);
  const [links, setLinks] = useState<ConversationLink[] | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const readAgain = coalesced(async () => {
      const found = await listSharedFiles(conversationId);
      if (!isCurrent) return;
      setFiles((shown) => reuseItems(shown ?? [], found, ({ id }) => id));
      // The first photos are drawn before.
      await new Promise((resolve) => setTimeout(resolve, DRAWING_MS));
      const known = isCurrent ? await getConversationLinks(conversationId) : [];
      if (isCurrent) setLinks(known);
    });
    const start = () =>
      void readAgain().catch((error: unknown) =>
        console.warn('[Shared] Could not list what a chat holds:', error),
      );
    start();
    const stop = followChat(conversationId, start);
    return () => {
      isCurrent = false;
      stop();
    };
  }, [conversationId]);

  return useMemo(() => files && { ...sortFiles(files), links }, [files, links]);
}
