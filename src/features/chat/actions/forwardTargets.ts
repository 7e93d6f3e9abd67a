import type { ConversationPreview } from '../../../database/records';
import type { mayNameChat } from '../../../services/chatLock';

export function forwardTargets(
  chats: readonly ConversationPreview[],
  mayName: typeof mayNameChat,
  query: string,
): ConversationPreview[] {
  const wanted = query.trim().toLowerCase();
  return chats.filter(
    ({ id, title, membership }) =>
      membership === 'in' &&
      mayName(id) &&
      title.toLowerCase().includes(wanted),
  );
}
