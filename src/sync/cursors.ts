import type { SyncCursor } from '../database/dao/remoteMessagesDao';
import type { RemoteMessage } from '../services/backendRows';

/**
 * How far an answer brings each chat. Rows that share the last time of an answer
 * may go on in the next one, so they come again, unless nothing else is there.
 */
export function cursorsAfter(
  messages: Pick<RemoteMessage, 'conversation_id' | 'created_at'>[],
  more: boolean,
): SyncCursor[] {
  const boundary = more ? messages.at(-1)?.created_at : undefined;
  const complete = messages.filter((row) => row.created_at !== boundary);
  const cursors = new Map<string, string>();
  for (const row of complete.length > 0 ? complete : messages) {
    const known = cursors.get(row.conversation_id) ?? '';
    if (row.created_at > known)
      cursors.set(row.conversation_id, row.created_at);
  }
  return [...cursors].map(([conversationId, createdAt]) => ({
    conversationId,
    createdAt,
  }));
}
