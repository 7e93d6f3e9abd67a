/** Only browsers have a name for it: Android, Node and SQLite say it in words. */
const SIGNS = /QuotaExceeded|ENOSPC|No space left|disk is full/i;

/** Whether something failed because this phone or browser has no room left. */
export const isOutOfRoom = (error: unknown): boolean =>
  error instanceof Error &&
  (SIGNS.test(`${error.name} ${error.message}`) || isOutOfRoom(error.cause));
