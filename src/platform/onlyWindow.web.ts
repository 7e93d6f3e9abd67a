import type { BecomeOnlyWindow } from './onlyWindow.types';

const LOCK = 'wendral-window';
/** A page that is being loaded anew still holds the lock for a moment. */
const PATIENCE_MS = 500;

/** Where SQLite keeps its files in a browser. */
const DATABASE_FOLDER = 'expo-sqlite';
const REMIND_EVERY_MS = 2 * 60_000;

async function databaseFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(DATABASE_FOLDER, { create: true });
}

/**
 * A private window of Chromium loses all files, open ones too, ten minutes after
 * anybody last looked for one.
 */
function keepFilesInMind(): void {
  setInterval(
    () => void databaseFolder().catch(() => undefined),
    REMIND_EVERY_MS,
  );
}

export const becomeOnlyWindow: BecomeOnlyWindow = (onWaiting) =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(onWaiting, PATIENCE_MS);
    navigator.locks
      .request(LOCK, () => {
        clearTimeout(timer);
        keepFilesInMind();
        resolve();
        // Held until the window closes.
        return new Promise<never>(() => undefined);
      })
      .catch(reject);
  });
