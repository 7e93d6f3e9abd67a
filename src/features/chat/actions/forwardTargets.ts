import type { ConversationPreview } from '../../../database/records';
import type { mayNameChat } from '../../../services/chatLock';
import { searchKey } from '../../../utils/searchKey';

export function forwardTargets(
  chats: readonly ConversationPreview[],
  mayName: typeof mayNameChat,
  query: string,
): ConversationPreview[] {
  const wanted = searchKey(query.trim());
  return chats.filter(
    ({ id, title, membership }) =>
      membership === 'in' && mayName(id) && searchKey(title).includes(wanted),
  );
}
