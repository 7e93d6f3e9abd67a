import { runAutoBackupIfDue } from '../features/backup/autoBackup';
import { restoreBackedUpMediaIfPending } from '../features/backup/mediaBackup';
import { afterFullPass } from '../sync/syncEngine';

/** Leaves the start its time. */
const STARTING_MS = 30_000;

/** Looks after each full pass whether a backup is due, or files of one are missing. */
export function startBackups(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stopFollowing = afterFullPass(({ atStartup }) => {
    void restoreBackedUpMediaIfPending();
    clearTimeout(timer);
    timer = setTimeout(
      () => void runAutoBackupIfDue(),
      atStartup ? STARTING_MS : 0,
    );
  });
  return () => {
    stopFollowing();
    clearTimeout(timer);
  };
}
