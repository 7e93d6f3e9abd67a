import type { BecomeOnlyWindow } from './onlyWindow.types';

const LOCK = 'wendral-window';
/** By then a window that is being closed has let go of it. */
const PATIENCE_MS = 500;
/** On a slow computer the same page holds it for seconds when it is loaded anew. */
const PATIENCE_AFTER_RELOAD_MS = 8_000;
/** Outlives the page, not its window. */
const HAD_LOCK = 'wendral-had-lock';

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

/** One that only waited has nothing to let go of. */
function isReloadedOwner(): boolean {
  const [page] = performance.getEntriesByType('navigation');
  return (
    page instanceof PerformanceNavigationTiming &&
    page.type === 'reload' &&
    sessionStorage.getItem(HAD_LOCK) !== null
  );
}

export const becomeOnlyWindow: BecomeOnlyWindow = (onWaiting) =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(
      onWaiting,
      isReloadedOwner() ? PATIENCE_AFTER_RELOAD_MS : PATIENCE_MS,
    );
    navigator.locks
      .request(LOCK, () => {
        clearTimeout(timer);
        sessionStorage.setItem(HAD_LOCK, 'yes');
        keepFilesInMind();
        resolve();
        // Held until the window closes.
        return new Promise<never>(() => undefined);
      })
      .catch(reject);
  });
