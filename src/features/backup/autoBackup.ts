import { hasMessages } from '../../database/dao/messagesDao';
import {
  LAST_BACKUP_AT_KEY,
  LAST_BACKUP_SIZE_KEY,
  readSyncState,
  readSyncStates,
  removeSyncState,
  RESTORE_OFFER_KEY,
  writeSyncState,
} from '../../database/dao/syncStateDao';
import { t } from '../../i18n';
import {
  deleteItemAsync,
  getItemAsync,
  setItemAsync,
} from '../../services/accountSecureStore';
import { reportError } from '../../services/crashReporter';
import {
  requireStill,
  requireUserId,
  signedInUserId,
} from '../../services/signedInUser';
import { during } from '../../services/slowReports';
import { shared } from '../../utils/shared';
import { useBackupProgress } from './backupProgress';
import {
  type CloudBackup,
  deleteCloudBackup,
  listCloudBackups,
  retireServerReadableBackups,
  uploadEncryptedBackup,
} from './backupService';
import {
  type BackupFrequency,
  getBackupSettings,
  networkAllowsBackup,
} from './backupSettings';
import {
  backUpMedia,
  mediaBackupKey,
  type MediaBackupOptions,
  pruneMediaBackup,
} from './mediaBackup';
import { namingNoRoom } from './namingNoRoom';
import { isRestoring } from './restoreBackup';
import { isRestoreOfferPending, loadRestoreOffer } from './restoreOffer';
import { useRestoreOfferStore } from './restoreOfferStore';

export type BackupProgress = {
  stage: 'chats' | 'media';
  done: number;
  total: number;
};

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
/** A little early: otherwise each backup would come later in the day. */
const EARLY_MS = 2 * HOUR_MS;
const EVERY_MS: Partial<Record<BackupFrequency, number>> = {
  daily: DAY_MS - EARLY_MS,
  weekly: 7 * DAY_MS - EARLY_MS,
  monthly: 30 * DAY_MS - EARLY_MS,
};

const PASSPHRASE_KEY = 'ovu_backup_auto_pass';

const FAILED_AT_KEY = 'auto_backup_failed_at';
const FAILURES_KEY = 'auto_backup_failures';

/** Fails while the secure store can't be read. */
export const getBackupPassphrase = (): Promise<string | null> =>
  getItemAsync(PASSPHRASE_KEY);

export const setBackupPassphrase = (
  passphrase: string | null,
): Promise<void> =>
  passphrase === null
    ? deleteItemAsync(PASSPHRASE_KEY)
    : setItemAsync(PASSPHRASE_KEY, passphrase);

export const lastAutoBackupAt = (): Promise<string | null> =>
  readSyncState(LAST_BACKUP_AT_KEY);

export async function lastBackupSize(): Promise<number | null> {
  const size = await readSyncState(LAST_BACKUP_SIZE_KEY);
  return size === null ? null : Number(size);
}

async function backUpChats(userId: string): Promise<CloudBackup> {
  requireStill(userId);
  const backup = await uploadEncryptedBackup(await getBackupPassphrase());
  requireStill(userId);
  await writeSyncState(LAST_BACKUP_AT_KEY, new Date().toISOString());
  await writeSyncState(LAST_BACKUP_SIZE_KEY, String(backup.size));
  await removeSyncState(FAILED_AT_KEY);
  await removeSyncState(FAILURES_KEY);
  return backup;
}

/** What fails here comes again with the next backup. */
async function tidy(
  userId: string,
  label: string,
  job: () => Promise<unknown>,
): Promise<void> {
  requireStill(userId);
  await job().catch((error: unknown) =>
    console.warn(`[Backup] Could not remove ${label}:`, error),
  );
}

/** Keeps the newest and the one before it. */
async function removeOldBackups(newest: CloudBackup): Promise<void> {
  // A restore may be fetching one of them.
  if (isRestoring()) return;
  const others = (await listCloudBackups()).filter(
    ({ path }) => path !== newest.path,
  );
  const kept = others.find(({ kind }) => kind !== 'account');
  for (const backup of others)
    if (backup !== kept)
      await deleteCloudBackup(backup.path).catch(() => undefined);
}

/** The first backup of a new phone would soon take the place of the offered one. */
async function requireAnsweredOffer(): Promise<void> {
  if (!(await isRestoreOfferPending())) return;
  await loadRestoreOffer();
  if (!(await isRestoreOfferPending())) return;
  const { status } = useRestoreOfferStore.getState();
  const isFound = status === 'pending';
  throw new Error(t('backup', isFound ? 'offerFirst' : 'offerUnknown'));
}

async function run(
  onProgress?: (progress: BackupProgress) => void,
  options?: MediaBackupOptions,
): Promise<void> {
  const userId = requireUserId();
  await requireAnsweredOffer();
  const { scope, includeVideos } = await getBackupSettings();
  onProgress?.({ stage: 'chats', done: 0, total: 1 });
  // The backup of the chats carries it: without it no phone opens the files. From
  // then on it is also known which copies an earlier phone has left.
  await mediaBackupKey(true);
  const newest = await backUpChats(userId);
  onProgress?.({ stage: 'chats', done: 1, total: 1 });
  await tidy(userId, 'the old backups', retireServerReadableBackups);
  try {
    // The chats needn't go up again: a restore looks which files have a copy.
    if (scope === 'media')
      await backUpMedia(
        userId,
        includeVideos,
        (done, total) => onProgress?.({ stage: 'media', done, total }),
        options,
      );
  } finally {
    // One file that fails takes nothing from the others.
    await tidy(userId, 'unused copies of files', () =>
      pruneMediaBackup(userId),
    );
    await tidy(userId, 'earlier backups', () => removeOldBackups(newest));
  }
}

let running: Promise<void> | null = null;

/** One at a time: whoever asks while one runs waits for it, and then has their own. */
export async function backUpNow(
  onProgress?: (progress: BackupProgress) => void,
  options?: MediaBackupOptions,
): Promise<void> {
  while (running) await running.catch(() => undefined);
  const note = (progress: BackupProgress) => {
    useBackupProgress.setState({ progress });
    onProgress?.(progress);
  };
  running = run(note, options)
    .catch((error: unknown) => {
      throw namingNoRoom(error);
    })
    .finally(() => {
      running = null;
      useBackupProgress.setState({ progress: null });
    });
  return running;
}

/** Not while a time lies ahead: then the clock has been set since. */
function isWithin(ms: number, time: number): boolean {
  const elapsed = Date.now() - time;
  return elapsed >= 0 && elapsed < ms;
}

const waitAfter = (failures: number): number =>
  failures > 0 ? Math.min(DAY_MS, HOUR_MS * 2 ** (failures - 1)) : 0;

/** The failures before this run; null when none is due. */
async function failuresIfDue(): Promise<number | null> {
  if (signedInUserId() === null) return null;
  const settings = await getBackupSettings();
  const every = EVERY_MS[settings.frequency];
  if (every === undefined) return null;
  const stored = await readSyncStates([
    RESTORE_OFFER_KEY,
    LAST_BACKUP_AT_KEY,
    FAILED_AT_KEY,
    FAILURES_KEY,
  ]);
  if (stored[RESTORE_OFFER_KEY] !== undefined) return null;
  if (isWithin(every, Date.parse(stored[LAST_BACKUP_AT_KEY] ?? '')))
    return null;
  const failures = Number(stored[FAILURES_KEY]) || 0;
  const failedAt = Number(stored[FAILED_AT_KEY] ?? 0);
  if (isWithin(waitAfter(failures), failedAt)) return null;
  if (!(await hasMessages())) return null;
  return (await networkAllowsBackup(settings)) ? failures : null;
}

async function noteFailure(userId: string, failures: number): Promise<void> {
  requireStill(userId);
  await writeSyncState(FAILED_AT_KEY, String(Date.now()));
  await writeSyncState(FAILURES_KEY, String(failures));
}

async function backUpIfDue(options?: MediaBackupOptions): Promise<void> {
  const failures = await failuresIfDue();
  const userId = signedInUserId();
  if (failures === null || userId === null || running || isRestoring()) return;
  // From the start: one that the system cuts short would begin anew for ever.
  await noteFailure(userId, failures + 1);
  try {
    await during('backup', () =>
      backUpNow(undefined, {
        ...options,
        mayGoOn: async () => networkAllowsBackup(await getBackupSettings()),
      }),
    );
  } catch (error) {
    reportError(error, { where: 'backup' });
    await noteFailure(userId, failures + 1);
  }
}

const joined = shared<void>();

/** Never fails. */
export const runAutoBackupIfDue = (
  options?: MediaBackupOptions,
): Promise<void> =>
  joined('backup', () =>
    backUpIfDue(options).catch((error: unknown) =>
      console.warn('[Backup] Could not back up by itself:', error),
    ),
  );
