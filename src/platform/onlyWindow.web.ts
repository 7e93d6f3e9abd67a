import type { BecomeOnlyWindow } from './onlyWindow.types';

const LOCK = 'wendral-window';
/** A page that is being loaded anew still holds the lock for a moment. */
const PATIENCE_MS = 500;

/** Where SQLite keeps its files in a browser. */
const DATABASE_FOLDER = 'expo-sqlite';
const LOOK_AGAIN_MS = 20;
const REMIND_EVERY_MS = 2 * 60_000;

async function isFree(file: FileSystemFileHandle): Promise<boolean> {
  try {
    await (await file.createWritable()).abort();
    return true;
  } catch {
    return false;
  }
}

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

/**
 * The former page's SQLite ends later than the page. Whoever opens the files
 * before that can't open them at all until the next start.
 */
async function databaseFilesAreFree(): Promise<void> {
  const folder = await databaseFolder();
  for await (const file of folder.values())
    while (file instanceof FileSystemFileHandle && !(await isFree(file)))
      await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
}

export const becomeOnlyWindow: BecomeOnlyWindow = (onWaiting) =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(onWaiting, PATIENCE_MS);
    navigator.locks
      .request(LOCK, async () => {
        clearTimeout(timer);
        await databaseFilesAreFree();
        keepFilesInMind();
        resolve();
        // Held until the window closes.
        return new Promise<never>(() => undefined);
      })
      .catch(reject);
  });
