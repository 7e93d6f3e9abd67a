import type { PagePlace } from '../database/dao/messagesDao';
import type { Message } from '../database/records';

type Placed = Pick<
  Message,
  'id' | 'clientMessageId' | 'createdAt' | 'syncStatus'
>;

/** The server doesn't have it yet: its time is only this phone's. */
export const isWaiting = (message: Placed) =>
  message.id === message.clientMessageId &&
  (message.syncStatus === 'sending' || message.syncStatus === 'failed');

export const placeOf = (message: Placed): PagePlace => ({
  createdAt: message.createdAt,
  clientMessageId: message.clientMessageId,
  waiting: isWaiting(message),
});

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

/**
 * The order of a chat, the newest first. What waits to be sent stands before
 * all that the server has; ids decide between items of one time.
 */
export const newestFirst = (a: Placed, b: Placed): number =>
  Number(isWaiting(b)) - Number(isWaiting(a)) ||
  compare(b.createdAt, a.createdAt) ||
  compare(b.clientMessageId, a.clientMessageId);
