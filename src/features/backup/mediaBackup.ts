import { setAttachmentLocalUri } from '../../database/dao/heldFilesDao';
import {
  clearAttachmentsBackedUp,
  countBackedUpAttachments,
  findAttachments,
  finishMediaRestore,
  getAttachmentsToBackUp,
  getAttachmentsToRestoreFromBackup,
  getBackedUpAttachmentIds,
  isMediaRestoreWanted,
  markAttachmentsBackedUp,
  MEDIA_KEY,
  MEDIA_RESTORE_PENDING_KEY,
  readCopiesSince,
  storeMediaKey,
} from '../../database/dao/mediaBackupDao';
import { readSyncState } from '../../database/dao/syncStateDao';
import { readQueuedUri } from '../../database/dao/uploadQueueDao';
import type { Attachment } from '../../database/records';
import { t } from '../../i18n';
import { bringAttachment } from '../../media/attachmentCache';
import { noteLocalCopy } from '../../media/heldCopies';
import { cacheFileFor, MEDIA_FOLDER } from '../../media/mediaFolder';
import { markUndrawn } from '../../media/undrawn';
import { files } from '../../platform/files';
import { networkState } from '../../platform/networkState';
import { isOutOfRoom } from '../../platform/outOfRoom';
import { sodium } from '../../platform/sodium';
import { chatsChanged } from '../../services/chatChanges';
import { requireStill, signedInUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { UploadError } from '../../services/storedObjects';
import { catchUpAllConversations } from '../../sync/catchUp';
import { askForMissingFiles } from '../../sync/mediaCare';
import { coalesced } from '../../utils/coalesced';
import { listCloudBackups } from './backupService';
import { getBackupSettings, networkAllowsBackup } from './backupSettings';
import {
  cloudMediaSummary,
  fetchCopy,
  listCopies,
  type MediaCopy,
  removeCopies,
  storeCopy,
  UnreadableFileError,
} from './mediaCopies';
import { useMediaRestoreStore } from './mediaRestoreStore';

const KEY_BYTES = 32;
/** In a row: then it is the server, the way there or the disk, and not the files. */
const MOST_FAILURES = 3;
/** Small files would mostly wait for answers. */
const RESTORED_AT_ONCE = 3;
/** A full disk stays full for a while, and each try costs a download. */
const TRIED_AGAIN_MS = 600_000;

export type MediaBackupOptions = {
  deadlineAt?: number;
  /** Asked before each piece: the phone may have left its Wi-Fi. */
  mayGoOn?: () => Promise<boolean>;
};

/** Before the first backup of the chats, which carries it. */
export async function mediaBackupKey(
  create: boolean,
): Promise<Uint8Array | null> {
  await sodium.ready;
  const stored = await readSyncState(MEDIA_KEY);
  if (stored !== null) return sodium.fromBase64(stored);
  if (!create) return null;
  const key = sodium.randomBytes(KEY_BYTES);
  const { now } = await cloudMediaSummary();
  await storeMediaKey(sodium.toBase64(key), now);
  return key;
}

/**
 * Every mark stands for a copy. Null where there are as many, which is nearly always:
 * nobody has to look through thousands then.
 */
async function listCopiesUnlessMarked(): Promise<Map<
  string,
  MediaCopy
> | null> {
  const { files: count } = await cloudMediaSummary();
  return count === (await countBackedUpAttachments()) ? null : listCopies();
}

const isFilesFault = (error: unknown) =>
  (error instanceof UnreadableFileError && !isOutOfRoom(error)) ||
  (error instanceof UploadError && error.permanent);

/**
 * Copies the files of this phone that aren't backed up. One that fails doesn't hold
 * up the others; the run fails at its end.
 */
export async function backUpMedia(
  userId: string,
  includeVideos: boolean,
  onProgress?: (done: number, total: number) => void,
  { deadlineAt = Infinity, mayGoOn }: MediaBackupOptions = {},
): Promise<{ uploaded: number; left: number }> {
  const key = await mediaBackupKey(true);
  if (!key) throw new Error('No media key');
  const here = new Set(await files.listAsync(MEDIA_FOLDER));
  const missing = (await getAttachmentsToBackUp(includeVideos)).filter(
    ({ localUri }) =>
      localUri.startsWith(MEDIA_FOLDER) &&
      here.has(localUri.slice(MEDIA_FOLDER.length)),
  );
  const total = missing.length;
  onProgress?.(0, total);
  if (total === 0) return { uploaded: 0, left: 0 };

  const copies = await listCopiesUnlessMarked();
  const since = await readCopiesSince();
  const isOver = async () =>
    Date.now() >= deadlineAt || (await mayGoOn?.()) === false;
  let uploaded = 0;
  let failed = 0;
  let inARow = 0;
  let cause: unknown;
  for (const file of missing) {
    if (inARow === MOST_FAILURES || (await isOver())) break;
    requireStill(userId);
    try {
      const copy = copies?.get(file.id);
      const isBegun = copy && since !== null && copy.createdAt >= since;
      const isStored = await storeCopy(userId, file, key, {
        begun: isBegun ? copy.parts : [],
        replaced: isBegun ? undefined : copy,
        isOver,
      });
      if (!isStored) break;
      requireStill(userId);
      await markAttachmentsBackedUp([file.id]);
      uploaded += 1;
      inARow = 0;
      onProgress?.(uploaded, total);
    } catch (error) {
      console.warn(`[Backup] Could not back up file ${file.id}:`, error);
      cause = error;
      failed += 1;
      if (!isFilesFault(error)) inARow += 1;
    }
  }
  const left = total - uploaded;
  if (failed === 0) return { uploaded, left };
  const count = inARow === MOST_FAILURES ? left : failed;
  throw new Error(t('backup', 'filesNotBackedUp', { count }), { cause });
}

/**
 * Removes copies that belong to no file any more. Those of an earlier key stay as
 * long as a backup of the chats that can open them.
 */
export async function pruneMediaBackup(userId: string): Promise<void> {
  const since = await readCopiesSince();
  // What a restored database knows of copies is still being looked through.
  if (since === null) return;
  const copies = await listCopiesUnlessMarked();
  if (!copies) return;
  const marked = await getBackedUpAttachmentIds();
  const known = new Set(marked);
  const others = [...copies.values()].filter(({ id }) => !known.has(id));
  // A file that is still to go up goes on with what is there of its copy.
  const begun = new Set(await findAttachments(others.map(({ id }) => id)));
  const isEarlier = ({ createdAt }: { createdAt: string }) => createdAt < since;
  const keepsEarlier =
    others.some(isEarlier) && (await listCloudBackups()).some(isEarlier);
  requireStill(userId);
  await removeCopies(
    userId,
    others.filter((copy) =>
      isEarlier(copy) ? !keepsEarlier : !begun.has(copy.id),
    ),
  );
  await clearAttachmentsBackedUp(marked.filter((id) => !copies.has(id)));
}

/** Attachments that have a copy in the bucket, for a database that is restored. */
export const listMediaCopies = async (): Promise<string[]> => [
  ...(await listCopies()).keys(),
];

let running: AbortController | null = null;
let stopWaiting: (() => void) | undefined;
let nextTry: ReturnType<typeof setTimeout> | undefined;

const NOTHING = {
  running: false,
  done: 0,
  total: 0,
  waitingForWifi: false,
  hasNoRoom: false,
};

onSignOut(() => {
  running?.abort();
  stopWaiting?.();
  stopWaiting = undefined;
  clearTimeout(nextTry);
  useMediaRestoreStore.setState(NOTHING);
});

/** Whether files may come now; otherwise they do once the phone is on Wi-Fi. */
async function mayFetch(): Promise<boolean> {
  const settings = await getBackupSettings();
  const isAllowed = await networkAllowsBackup(settings);
  const waitingForWifi = !isAllowed && settings.network === 'wifi';
  useMediaRestoreStore.setState({ waitingForWifi });
  if (waitingForWifi)
    stopWaiting ??= networkState.onChange(({ kind }) => {
      if (kind === 'wifi') void restoreBackedUpMediaIfPending();
    });
  return isAllowed;
}

/** What was still to be sent has no place on the server that could name it. */
async function placeFor(attachment: Attachment): Promise<string> {
  const queued = await readQueuedUri(attachment.id);
  return queued === null
    ? cacheFileFor(attachment)
    : MEDIA_FOLDER + queued.slice(queued.lastIndexOf('/') + 1);
}

async function bringBack(
  userId: string,
  attachment: Attachment,
  copy: MediaCopy,
  key: Uint8Array,
  signal: AbortSignal,
): Promise<string | null> {
  const { id, conversationId } = attachment;
  const target = await placeFor(attachment);
  if (!(await fetchCopy(userId, copy, key, target, { signal, mayFetch }))) {
    await files.removeAsync(target);
    await clearAttachmentsBackedUp([id]);
    return null;
  }
  const uri = await markUndrawn(target, attachment);
  const isWanted = !signal.aborted && (await isMediaRestoreWanted());
  if (!isWanted || !(await setAttachmentLocalUri(id, uri))) {
    await files.removeAsync(uri);
    return null;
  }
  noteLocalCopy();
  chatsChanged([conversationId]);
  return uri;
}

/** They come last the next time, so that they hold up no other. */
const failed = new Set<string>();

/** False when some are still to come. */
async function bringAllBack(
  userId: string,
  signal: AbortSignal,
): Promise<boolean> {
  const missing = await getAttachmentsToRestoreFromBackup();
  const key = missing.length > 0 ? await mediaBackupKey(false) : null;
  if (!key) return true;
  if (!(await mayFetch())) return false;
  const copies = await listCopies();
  await clearAttachmentsBackedUp(missing.filter((id) => !copies.has(id)));
  const found = missing
    .flatMap((id) => copies.get(id) ?? [])
    .sort(
      (one, other) => Number(failed.has(one.id)) - Number(failed.has(other.id)),
    );
  const total = found.length;
  let done = 0;
  let isComplete = true;
  let inARow = 0;
  const hasGivenUp = () => inARow >= MOST_FAILURES * RESTORED_AT_ONCE;
  useMediaRestoreStore.setState({ ...NOTHING, running: total > 0, total });
  const rest = found.values();
  const bringEach = async () => {
    for (const copy of rest) {
      if (signal.aborted || !(await isMediaRestoreWanted())) return;
      // The phone may have left its Wi-Fi.
      if (hasGivenUp() || !(await mayFetch())) {
        isComplete = false;
        return;
      }
      try {
        await bringAttachment(copy.id, (attachment) =>
          bringBack(userId, attachment, copy, key, signal),
        );
        inARow = 0;
      } catch (error) {
        isComplete = false;
        if (signal.aborted) return;
        inARow += 1;
        failed.add(copy.id);
        if (isOutOfRoom(error))
          useMediaRestoreStore.setState({ hasNoRoom: true });
        console.warn(`[Backup] Could not bring back file ${copy.id}:`, error);
      }
      done += 1;
      if (!signal.aborted) useMediaRestoreStore.setState({ done });
    }
  };
  await Promise.all(Array.from({ length: RESTORED_AT_ONCE }, bringEach));
  clearTimeout(nextTry);
  if (hasGivenUp() && !signal.aborted)
    nextTry = setTimeout(
      () => void restoreBackedUpMediaIfPending(),
      TRIED_AGAIN_MS,
    );
  return isComplete;
}

/** Never fails: what can't come now comes with the next call. */
export const restoreBackedUpMediaIfPending = coalesced(async () => {
  const userId = signedInUserId();
  if (userId === null) return;
  const run = new AbortController();
  running = run;
  const { signal } = run;
  try {
    if ((await readSyncState(MEDIA_RESTORE_PENDING_KEY)) === null) return;
    const isOver = async () =>
      !(await isMediaRestoreWanted()) || (await bringAllBack(userId, signal));
    if (!(await isOver()) || signal.aborted) return;
    // What came since the backup counts as well, and chats may have been cleared
    // meanwhile: their files had no place.
    await catchUpAllConversations();
    if (!(await isOver()) || signal.aborted) return;
    await askForMissingFiles(userId);
    const { now } = await cloudMediaSummary();
    requireStill(userId);
    await finishMediaRestore(now);
    stopWaiting?.();
    stopWaiting = undefined;
    useMediaRestoreStore.setState(NOTHING);
  } catch (error) {
    if (!signal.aborted) console.warn('[Backup] Media restore paused:', error);
  } finally {
    useMediaRestoreStore.setState({ running: false });
  }
});
