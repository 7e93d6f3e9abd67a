import type { ConversationPreview } from '../../../database/records';
import { searchKey } from '../../../utils/searchKey';

export type ChatFilter = 'all' | 'unread' | 'direct' | 'groups' | 'archived';

export type ChatListView = {
  filter: ChatFilter;
  query: string;
  isFolderOpen: boolean;
};

const passes = (chat: ConversationPreview, filter: ChatFilter): boolean => {
  switch (filter) {
    case 'all':
    case 'archived':
      return true;
    case 'unread':
      return chat.unreadCount > 0;
    case 'direct':
      return chat.kind === 'direct';
    case 'groups':
      return chat.kind === 'group';
  }
};

/** Those that the list shows. Locked chats stand in their folder only. */
export function visibleChats(
  chats: ConversationPreview[],
  locked: ReadonlySet<string>,
  { filter, query, isFolderOpen }: ChatListView,
): ConversationPreview[] {
  if (isFolderOpen) return chats.filter(({ id }) => locked.has(id));
  const wanted = searchKey(query.trim());
  const isArchive = filter === 'archived';
  return chats.filter(
    (chat) =>
      (chat.archivedAt !== null) === isArchive &&
      !locked.has(chat.id) &&
      passes(chat, filter) &&
      searchKey(chat.title).includes(wanted),
  );
}
