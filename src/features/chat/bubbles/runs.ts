import type { Message } from '../../../database/records';

type Neighbour = Pick<Message, 'senderId' | 'messageType' | 'createdAt'>;

/** Whether two neighbours stand together: one sender, one day, no notice. */
export const sameRun = (
  neighbour: Neighbour | null | undefined,
  message: Neighbour,
  isSameDay: (a: string, b: string) => boolean,
): boolean =>
  Boolean(neighbour) &&
  neighbour?.senderId === message.senderId &&
  neighbour.messageType !== 'system' &&
  message.messageType !== 'system' &&
  isSameDay(neighbour.createdAt, message.createdAt);
