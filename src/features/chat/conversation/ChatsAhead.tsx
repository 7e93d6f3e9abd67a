import { Activity, useEffect, useInsertionEffect, useState } from 'react';

import { focusedConversation } from '../../../services/visibleChat';
import { getCachedChat } from '../../../sync/openChatCache';
import { useChatListStore } from '../list/chatListStore';
import { asksNobody } from '../list/drawnAhead';
import { ConversationScreen } from './ConversationScreen';

/** By then the first chats have been read ahead. */
const AT_REST_MS = 2_500;

/**
 * Only one in memory is drawn without a question to the database, and only one
 * without links and GIFs without a word to whoever has their pictures.
 */
const quietChat = () =>
  useChatListStore.getState().chats.find(({ id }) => {
    const page = getCachedChat(id);
    return page && asksNobody(page);
  });

/**
 * Draws a chat once where nobody sees it, whenever there is nothing else to do:
 * the first that somebody opens would else wait for all that runs for the first
 * time. Hidden, it has no effects, so nothing is marked as read.
 */
export function ChatsAhead() {
  const [id, setId] = useState<string>();
  useEffect(() => {
    const timer = setTimeout(() => {
      if (focusedConversation() === null) setId(quietChat()?.id);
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
