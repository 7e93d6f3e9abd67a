import { fileDigest } from '../crypto/fileDigest';
import { newFileNonce } from '../crypto/newNonce';
import { SessionKeyService } from '../crypto/SessionKeyService';
import { sealThumbnail, THUMBNAIL_MAX_CHARS } from '../crypto/thumbnails';
import { invalidateDatabaseHandle } from '../database/client';
import { markMessageFailed } from '../database/dao/outboxDao';
import {
  finishUpload,
  postponeAllUploads,
  postponeUpload,
  type QueuedFile,
  readNextUnprepared,
  readNextUpload,
  readQueuedUri,
  refuseUpload,
  storePreparedFile,
  storeUploadPlan,
  type UploadPlan,
} from '../database/dao/uploadQueueDao';
import { noteLocalCopy } from '../media/heldCopies';
import { extensionOf } from '../media/mediaFolder';
import { prepareFile } from '../media/prepareFile';
import { storedSize, storedSizes, storeFile } from '../media/storeFile';
import { files } from '../platform/files';
import { throwIfAborted } from '../platform/throwIfAborted';
import { remoteAttachment } from '../services/backendRows';
import { chatsChanged, onChatsChanged } from '../services/chatChanges';
import { isOnSatellite } from '../services/networkMonitor';
import { onSignOut } from '../services/signOutHooks';
import { during } from '../services/slowReports';
import { UploadError } from '../services/storedObjects';
import { currentUserId, supabase } from '../services/supabase';
import { useFileProgress } from '../store/fileProgress';
import { coalesced } from '../utils/coalesced';
import { retryDelay } from '../utils/retryDelay';
import { encryptionStateNow } from './conversationState';
import { ownReason, SENT_MUCH } from './refusals';
import { repeatWhileQueued } from './repeatWhileQueued';

const PERIOD_MS = 2_000;
/** What a satellite link takes. */
const SATELLITE_BYTES = 204_800;
/** No photo waits for a long video. */
const SMALL_BYTES = 4 << 20;

const FILE_GONE = ownReason('fileGone');

/** Bad data, a broken rule, or no right to attach a file here. */
const isPermanent = (code: string, status: number) =>
  /^2[23]/.test(code) || (code === '42501' && status !== 401);

async function findAttached({ messageId }: QueuedFile) {
  const { data, error } = await supabase
    .from('attachments')
    .select('*')
    .eq('message_id', messageId)
    .maybeSingle();
  if (error) throw new UploadError(error.message, false, { cause: error });
  return data && remoteAttachment.read(data);
}

const nonceTag = (nonce: string) =>
  nonce.replace(/[^A-Za-z0-9]/g, '').slice(0, 12);

/** A nonce belongs to one file and one key: whatever else is sent gets another. */
async function newPlan(
  file: QueuedFile,
  chosen: Pick<UploadPlan, 'encryptionVersion' | 'keyEpoch'>,
): Promise<UploadPlan> {
  const { conversationId, clientMessageId, senderId, localUri } = file;
  const size = (await files.infoAsync(localUri))?.size ?? file.byteSize;
  const isSealed = chosen.encryptionVersion > 0;
  const isInChunks = isSealed && size > storedSizes.sealedWhole;
  const cipherNonce = isSealed ? newFileNonce(isInChunks) : null;
  const cipherChunkBytes = isInChunks ? storedSizes.chunk : null;
  const bytes = storedSize(size, { ...chosen, cipherChunkBytes });
  const tag = cipherNonce === null ? '' : `-${nonceTag(cipherNonce)}`;
  const plan = {
    ...chosen,
    storagePath: `${senderId}/${conversationId}/${clientMessageId}${tag}${extensionOf(localUri)}`,
    cipherNonce,
    cipherChunkBytes,
    partCount: Math.max(1, Math.ceil(bytes / storedSizes.part)),
    digest: null,
  };
  await storeUploadPlan(file, plan);
  return plan;
}

async function store(
  file: QueuedFile,
  signal: AbortSignal,
): Promise<UploadPlan> {
  const { conversationId, localUri, storageBucket, mimeType } = file;
  const chat = await encryptionStateNow(conversationId);
  const encryptionVersion = chat.version;
  const keyEpoch =
    encryptionVersion > 0
      ? await SessionKeyService.ensureSendingEpoch(conversationId)
      : null;
  if (encryptionVersion > 0 && keyEpoch === null)
    throw new UploadError("Waiting for this chat's encryption key", false);
  const { note } = useFileProgress.getState();
  const known = file.plan;
  const readDigest = () => fileDigest(localUri, { conversationId, keyEpoch });
  const goesOn =
    known !== null &&
    known.keyEpoch === keyEpoch &&
    known.digest === (await readDigest());
  const plan = goesOn
    ? known
    : await newPlan(file, { encryptionVersion, keyEpoch });
  const form = { ...plan, conversationId, storageBucket, mimeType };
  const stored = storeFile(localUri, form, {
    goesOn,
    signal,
    onProgress: (part) => {
      if (file.byteSize > SMALL_BYTES) note(file.clientMessageId, part);
    },
  });
  if (goesOn) return stored.then(() => plan);
  // The line needn't wait until all of a long file was read once.
  const completed = readDigest().then(async (digest) => {
    await storeUploadPlan(file, { ...plan, digest });
    return { ...plan, digest };
  });
  await Promise.allSettled([stored, completed]);
  return stored.then(() => completed);
}

async function thumbnailForServer(
  { conversationId, thumbnail }: QueuedFile,
  { keyEpoch }: UploadPlan,
): Promise<string | null> {
  if (thumbnail === null) return null;
  if (keyEpoch === null)
    return thumbnail.length <= THUMBNAIL_MAX_CHARS ? thumbnail : null;
  const key = await SessionKeyService.getSessionKey(conversationId, keyEpoch);
  return key && sealThumbnail(key, thumbnail);
}

const whole = (value: number | null) => value && Math.round(value);

/** The server's row, with which the others learn of the file. */
async function attach(file: QueuedFile, plan: UploadPlan) {
  const { data, error, status } = await supabase
    .from('attachments')
    .insert({
      message_id: file.messageId,
      conversation_id: file.conversationId,
      storage_bucket: file.storageBucket,
      storage_path: plan.storagePath,
      mime_type: file.mimeType,
      byte_size: file.byteSize,
      duration_ms: whole(file.durationMs),
      width: whole(file.width),
      height: whole(file.height),
      waveform: file.waveform,
      thumbnail: await thumbnailForServer(file, plan),
      file_name: file.fileName,
      cipher_nonce: plan.cipherNonce,
      encryption_version: plan.encryptionVersion,
      key_epoch: plan.keyEpoch,
      cipher_chunk_bytes: plan.cipherChunkBytes,
      part_count: plan.partCount,
      digest: plan.digest,
    })
    .select('*')
    .single();
  if (error?.code === '23505') return findAttached(file);
  if (error)
    throw new UploadError(error.message, isPermanent(error.code, status), {
      cause: error,
    });
  return remoteAttachment.read(data);
}

const hasSentMuch = ({ cause }: UploadError): boolean =>
  (cause as { code?: unknown } | undefined)?.code === SENT_MUCH;

async function upload(file: QueuedFile, signal: AbortSignal): Promise<void> {
  // Nobody, or already the next person.
  if ((await currentUserId()) !== file.senderId)
    throw new UploadError('Not signed in', false);
  let row = await findAttached(file);
  if (!row) {
    if (!(await files.infoAsync(file.localUri)))
      throw new UploadError(FILE_GONE, true);
    const plan = await store(file, signal);
    throwIfAborted(signal);
    row = await attach(file, plan);
  }
  if (!row) throw new UploadError('The server did not take the file', false);
  await finishUpload(file, row);
  noteLocalCopy();
}

const underWay = new Set<AbortController>();

/** Over a connection that is gone an upload would hang until the system sees it. */
export const breakOffUploads = () =>
  underWay.forEach((controller) => controller.abort());
onSignOut(breakOffUploads);

/** Ends as soon as the message is deleted: nobody waits for its file any more. */
async function uploadWhileWanted(file: QueuedFile): Promise<void> {
  const controller = new AbortController();
  underWay.add(controller);
  const stop = onChatsChanged((ids) => {
    if (!ids.includes(file.conversationId)) return;
    readQueuedUri(file.clientMessageId).then(
      (uri) => uri ?? controller.abort(),
      () => undefined,
    );
  });
  try {
    await during('media upload', () => upload(file, controller.signal));
  } finally {
    stop();
    useFileProgress.getState().end(file.clientMessageId);
    underWay.delete(controller);
  }
}

async function prepare(file: QueuedFile): Promise<void> {
  if (!(await files.infoAsync(file.localUri)))
    throw new UploadError(FILE_GONE, true);
  await storePreparedFile(file, await prepareFile(file));
}

async function keepFailure(file: QueuedFile, error: unknown): Promise<void> {
  console.warn('[mediaUploadQueue] upload failed:', error);
  const reason = error instanceof Error ? error.message : String(error);
  if (error instanceof UploadError && error.permanent) {
    await refuseUpload(file, reason);
    // If the message hasn't left yet, nobody shall wait for its file.
    await markMessageFailed(file.clientMessageId, reason);
  } else if (error instanceof UploadError && hasSentMuch(error))
    await postponeAllUploads();
  else
    await postponeUpload(file, {
      attempts: file.attempts + 1,
      nextAttemptAt: new Date(Date.now() + retryDelay(file.attempts + 1)),
      error: reason,
    });
}

/**
 * Does the job for one file after another while some are due. Never fails: what
 * isn't done stays there for the next pass.
 */
const forEachDue = (
  readNext: () => Promise<QueuedFile | null>,
  job: (file: QueuedFile) => Promise<void>,
) =>
  coalesced(async () => {
    try {
      for (let file = await readNext(); file; file = await readNext()) {
        const failed = (error: unknown) => file && keepFailure(file, error);
        await job(file).catch(failed);
        chatsChanged([file.conversationId]);
      }
    } catch (error) {
      if (!invalidateDatabaseHandle(error))
        console.error('[mediaUploadQueue] Upload pass failed:', error);
    }
  });

const sendSmallFiles = forEachDue(
  () => readNextUpload([-1, isOnSatellite() ? SATELLITE_BYTES : SMALL_BYTES]),
  uploadWhileWanted,
);
const sendLargeFiles = forEachDue(
  async () =>
    isOnSatellite()
      ? null
      : readNextUpload([SMALL_BYTES, Number.MAX_SAFE_INTEGER]),
  uploadWhileWanted,
);
const sendFiles = () => Promise.all([sendSmallFiles(), sendLargeFiles()]);

const prepareFiles = forEachDue(readNextUnprepared, async (file) => {
  await prepare(file);
  void sendFiles();
});

/** Prepares files, and sends those whose messages the server has. Never fails. */
export async function processMediaUploadQueueOnce(): Promise<void> {
  await Promise.all([prepareFiles(), sendFiles()]);
}

/** False when the message waits for a file that is no longer here. */
export async function isOutgoingFileHere(
  clientMessageId: string,
): Promise<boolean> {
  const uri = await readQueuedUri(clientMessageId);
  return uri === null || (await files.infoAsync(uri)) !== null;
}

let stopWorker: (() => void) | null = null;

export function startMediaUploadWorker(periodMs = PERIOD_MS): void {
  // A pass may take an hour, and other files become due meanwhile.
  stopWorker ??= repeatWhileQueued(
    periodMs,
    async () => void processMediaUploadQueueOnce(),
  );
}

/** Whoever sends texts alone has no time for files. */
export function uploadIfAtWork(): void {
  if (stopWorker) void processMediaUploadQueueOnce();
}

/** A pass that runs goes on to its end. */
export function stopMediaUploadWorker(): void {
  stopWorker?.();
  stopWorker = null;
}
