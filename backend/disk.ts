import { statfsSync } from 'node:fs';

import { BackendError } from './errors';

/** Room for a new database, or for the log that an old one begins with. */
const NEEDED_MB = 64;

/** Postgres breaks down when it can't write, so it isn't even started then. */
export function isFull(folder: string): boolean {
  const { blocks, bavail, bsize } = statfsSync(folder);
  // Some file systems don't know their size.
  return blocks > 0 && bavail * bsize < NEEDED_MB * 1024 * 1024;
}

export const diskFull = (folder: string, cause?: unknown) =>
  new BackendError(
    `The disk with ${folder} is full: less than ${NEEDED_MB} MB are left. Free some space.`,
    cause,
  );
