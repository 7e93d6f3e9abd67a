import type { Message } from '../database/records';
import { newestFirst } from './messageOrder';

export const MAX_REPAINT_MESSAGES = 400;

/** How many messages a reload reads when this many are shown. */
export function repaintLimit(shown: number, page: number): number {
  if (shown <= page) return page;
  return Math.min(MAX_REPAINT_MESSAGES, Math.ceil(shown / page) * page);
}

/**
 * Fresh messages with the older ones that are already shown and that the limit
 * of the reload left out. Both lists begin with the newest.
 */
export function mergeRepaint(
  shown: Message[],
  fresh: Message[],
  limit: number,
): { messages: Message[]; keptOlder: boolean } {
  const oldest = fresh.at(-1);
  // The whole chat was read: what isn't in it is gone.
  if (!oldest || fresh.length < limit)
    return { messages: fresh, keptOlder: false };
  // More arrived than was read: some would be missing before the shown ones.
  if (
    !shown.some((message) => message.clientMessageId === oldest.clientMessageId)
  )
    return { messages: fresh, keptOlder: false };
  const freshIds = new Set(fresh.map((message) => message.clientMessageId));
  const older = shown.filter(
    (message) =>
      !freshIds.has(message.clientMessageId) &&
      newestFirst(oldest, message) < 0,
  );
  if (older.length === 0) return { messages: fresh, keptOlder: false };
  return { messages: [...fresh, ...older], keptOlder: true };
}
