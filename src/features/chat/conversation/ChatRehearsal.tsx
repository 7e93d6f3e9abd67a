import { Activity, useEffect, useInsertionEffect, useState } from 'react';

import { focusedConversation } from '../../../services/visibleChat';
import { getCachedChat } from '../../../sync/openChatCache';
import { useChatListStore } from '../list/chatListStore';
import { ConversationScreen } from './ConversationScreen';

/** By then the first chats have been read ahead. */
const AT_REST_MS = 2_500;

/** Only such a chat is drawn without a question to the database. */
const chatInMemory = () =>
  useChatListStore.getState().chats.find(({ id }) => getCachedChat(id));

/**
 * Draws a chat once where nobody sees it, whenever there is nothing else to do:
 * the first that somebody opens would else wait for all that runs for the first
 * time. Hidden, it has no effects, so nothing is marked as read.
 */
export function ChatRehearsal() {
  const [id, setId] = useState<string>();
  useEffect(() => {
    const timer = setTimeout(() => {
      if (focusedConversation() === null) setId(chatInMemory()?.id);
    }, AT_REST_MS);
    return () => clearTimeout(timer);
  }, []);
  if (id === undefined) return null;
  return (
    <Activity mode="hidden">
      <ConversationScreen id={id} />
      <End onDrawn={() => setId(undefined)} />
    </Activity>
  );
}

/** The only kind of effect that hidden components have. It may change no state. */
function End({ onDrawn }: { onDrawn: () => void }) {
  useInsertionEffect(() => void setTimeout(onDrawn), [onDrawn]);
  return null;
}
