import { useAuthStore } from '../../../services/authStore';
import { mayNameChat, useChatLockStore } from '../../../services/chatLock';
import {
  getStarredMessages,
  type StarredMessage,
} from '../../../sync/messageStore';
import { searchKey } from '../../../utils/searchKey';
import { says } from '../search/searchMessages';

/** Waits until it is known which chats are locked. */
export async function readStarred(limit?: number): Promise<StarredMessage[]> {
  await useChatLockStore.getState().load();
  const { locked } = useChatLockStore.getState();
  const messages = await getStarredMessages({
    limit,
    excludeConversationIds: [...locked].filter((id) => !mayNameChat(id)),
  });
  // The database may not have it: it is there for other people's names.
  const own = useAuthStore.getState().profile;
  return messages.map((starred) =>
    starred.message.senderId === own?.id
      ? { ...starred, senderName: own.displayName }
      : starred,
  );
}

export function findStarred(
  messages: StarredMessage[],
  query: string,
): StarredMessage[] {
  const needle = searchKey(query.trim());
  if (needle === '') return messages;
  return messages.filter(
    ({ message, conversationTitle, senderName }) =>
      searchKey(conversationTitle).includes(needle) ||
      searchKey(senderName).includes(needle) ||
      says(message, needle),
  );
}
