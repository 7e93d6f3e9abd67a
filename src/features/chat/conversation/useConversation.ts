import { useEffect, useState } from 'react';

import { readMembership } from '../../../database/dao/absencesDao';
import {
  getLocalConversation,
  upsertLocalConversation,
} from '../../../database/dao/conversationsDao';
import type { Conversation, Membership } from '../../../database/records';
import { remoteConversation } from '../../../services/backendRows';
import { supabase } from '../../../services/supabase';
import { followChat } from '../../../services/chatChanges';
import { isConversationMuted } from '../../../sync/conversationStore';
import { coalesced } from '../../../utils/coalesced';
import { reuseValue } from '../../../utils/reuse';
import { afterOpening } from './afterOpening';
import type { OpenChat } from './openChat';

type Chat = {
  conversation: Conversation | null;
  isMuted: boolean;
  membership: Membership;
};

async function fetchFromServer(conversationId: string): Promise<void> {
  const { data } = await supabase
    .from('conversations')
    .select('*')
    .eq('id', conversationId)
    .maybeSingle();
  const row = remoteConversation.read(data);
  if (row) await upsertLocalConversation(row);
}

/** The chat as this phone holds it, then as the server does. */
export function useConversation({ id, ownUserId }: OpenChat): Chat {
  const [chat, setChat] = useState<Chat>({
    conversation: null,
    isMuted: false,
    membership: 'in',
  });
  useEffect(
    () =>
      afterOpening(() => {
        let isOpen = true;
        const read = coalesced(async () => {
          const [conversation, isMuted, membership] = await Promise.all([
            getLocalConversation(id),
            isConversationMuted(id, ownUserId),
            readMembership(id),
          ]);
          if (isOpen)
            setChat((shown) =>
              reuseValue(shown, { conversation, isMuted, membership }),
            );
        });
        const report = (error: unknown) =>
          console.warn('[Conversation] Could not read the chat:', error);
        read()
          .then(() => fetchFromServer(id))
          .then(read)
          .catch(report);
        const stop = followChat(id, () => void read().catch(report));
        return () => {
          isOpen = false;
          stop();
        };
      }),
    [id, ownUserId],
  );
  return chat;
}
