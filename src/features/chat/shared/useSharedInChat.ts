import { useEffect, useState } from 'react';

import {
  listSharedFiles,
  type SharedFile,
} from '../../../database/dao/attachmentsDao';
import { followChat } from '../../../services/chatChanges';
import { coalesced } from '../../../utils/coalesced';
import {
  type ConversationLink,
  getConversationLinks,
} from '../text/conversationLinks';

/** The newest first. */
export type SharedInChat = {
  media: SharedFile[];
  documents: SharedFile[];
  links: ConversationLink[];
};

export const NOTHING_SHARED: SharedInChat = {
  media: [],
  documents: [],
  links: [],
};

const isOf = (kinds: RegExp) => (file: SharedFile) => kinds.test(file.mimeType);
const isMedia = isOf(/^(image|video)\//);
const isSound = isOf(/^audio\//);

export async function readSharedInChat(id: string): Promise<SharedInChat> {
  const [files, links] = await Promise.all([
    listSharedFiles(id),
    getConversationLinks(id).catch(() => []),
  ]);
  return {
    media: files.filter(isMedia),
    documents: files.filter((file) => !isMedia(file) && !isSound(file)),
    links,
  };
}

/** Null until it is read. */
export function useSharedInChat(conversationId: string): SharedInChat | null {
  const [read, setRead] = useState<{ id: string; shared: SharedInChat }>();
  useEffect(() => {
    let isCurrent = true;
    const readAgain = coalesced(async () => {
      const shared = await readSharedInChat(conversationId);
      if (isCurrent) setRead({ id: conversationId, shared });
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
  return read?.id === conversationId ? read.shared : null;
}
