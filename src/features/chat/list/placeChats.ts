import type { ConversationPreview } from '../../../database/records';

/** As the database sorts them. */
function standsBefore(a: ConversationPreview, b: ConversationPreview): boolean {
  if ((a.pinnedAt === null) !== (b.pinnedAt === null))
    return a.pinnedAt !== null;
  return a.sortedAt === b.sortedAt ? a.id < b.id : a.sortedAt > b.sortedAt;
}

/**
 * The list after some of its chats were read anew. Both are in their order, and a
 * chat that was not found any more is gone.
 */
export function placeChats(
  chats: ConversationPreview[],
  fresh: ConversationPreview[],
  readIds: string[],
): ConversationPreview[] {
  const read = new Set(readIds);
  const placed: ConversationPreview[] = [];
  let next = 0;
  for (const chat of chats) {
    if (read.has(chat.id)) continue;
    for (; next < fresh.length && standsBefore(fresh[next]!, chat); next += 1)
      placed.push(fresh[next]!);
    placed.push(chat);
  }
  return [...placed, ...fresh.slice(next)];
}
