import { fileDigest } from '../crypto/fileDigest';
import { MediaCryptoService } from '../crypto/MediaCryptoService';
import { SessionKeyService } from '../crypto/SessionKeyService';
import { sealThumbnail, THUMBNAIL_MAX_CHARS } from '../crypto/thumbnails';
import { invalidateDatabaseHandle } from '../database/client';
import {
  finishUpload,
  listDueUploads,
  postponeUpload,
  type QueuedFile,
  refuseUpload,
} from '../database/dao/uploadQueueDao';
import { extensionOf } from '../media/mediaFolder';
import { files } from '../platform/files';
import { remoteAttachment } from '../services/backendRows';
import { chatsChanged } from '../services/chatChanges';
import { during } from '../services/slowReports';
import { UploadError, uploadObject } from '../services/storedObjects';
import { currentUserId, supabase } from '../services/supabase';
import { coalesced } from '../utils/coalesced';
import { repeatEvery } from '../utils/repeatEvery';
import { retryDelay } from '../utils/retryDelay';
import { settleEncryptionState } from './conversationState';

const PERIOD_MS = 2_000;
const SEALED_TYPE = 'application/octet-stream';
const SCRATCH_FOLDER = `${files.cacheFolder}uploads/`;

/** Bad data, a broken rule, or no right to attach a file here. */
const isPermanent = (code: string, status: number) =>
  /^2[23]/.test(code) || (code === '42501' && status !== 401);

async function findStored({ messageId }: QueuedFile) {
  const { data, error } = await supabase
    .from('attachments')
    .select('*')
    .eq('message_id', messageId)
    .maybeSingle();
  if (error) throw new UploadError(error.message, false, { cause: error });
  return remoteAttachment.read(data ?? undefined);
}

type StoredAs = {
  storage_path: string;
  cipher_nonce: string | null;
  encryption_version: number;
  key_epoch: number | null;
};

const nonceTag = (nonce: string) =>
  nonce.replace(/[^A-Za-z0-9]/g, '').slice(0, 12);

async function store(
  file: QueuedFile,
  encryptionVersion: number,
): Promise<StoredAs> {
  const { conversationId, clientMessageId, senderId, localUri } = file;
  const bucket = file.storageBucket;
  const name = `${senderId}/${conversationId}/${clientMessageId}`;
  const extension = extensionOf(localUri);
  if (encryptionVersion === 0) {
    const path = name + extension;
    await uploadObject({ bucket, path }, localUri, file.mimeType);
    return {
      storage_path: path,
      cipher_nonce: null,
      encryption_version: 0,
      key_epoch: null,
    };
  }
  const epoch = await SessionKeyService.ensureSendingEpoch(conversationId);
  if (epoch === null) throw new UploadError('No key for this chat yet', false);
  const { ciphertext, nonceBase64 } = await MediaCryptoService.encrypt(
    conversationId,
    epoch,
    await files.readBytesAsync(localUri),
  );
  const path = `${name}-${nonceTag(nonceBase64)}${extension}`;
  const sealed = `${SCRATCH_FOLDER}${clientMessageId}.bin`;
  try {
    await files.writeAsync(sealed, ciphertext);
    await uploadObject({ bucket, path }, sealed, SEALED_TYPE);
  } finally {
    await files.removeAsync(sealed);
  }
  return {
    storage_path: path,
    cipher_nonce: nonceBase64,
    encryption_version: encryptionVersion,
    key_epoch: epoch,
  };
}

async function thumbnailForServer(
  { conversationId, thumbnail }: QueuedFile,
  { key_epoch: epoch }: StoredAs,
): Promise<string | null> {
  if (thumbnail === null) return null;
  if (epoch === null)
    return thumbnail.length <= THUMBNAIL_MAX_CHARS ? thumbnail : null;
  const key = await SessionKeyService.getSessionKey(conversationId, epoch);
  return key && sealThumbnail(key, thumbnail);
}

async function attach(file: QueuedFile, storedAs: StoredAs) {
  const whole = (value: number | null) => value && Math.round(value);
  const { data, error, status } = await supabase
    .from('attachments')
    .insert({
      ...storedAs,
      message_id: file.messageId,
      conversation_id: file.conversationId,
      storage_bucket: file.storageBucket,
      mime_type: file.mimeType,
      byte_size: file.byteSize,
      duration_ms: whole(file.durationMs),
      width: whole(file.width),
      height: whole(file.height),
      waveform: file.waveform,
      thumbnail: await thumbnailForServer(file, storedAs),
      file_name: file.fileName,
      digest: await fileDigest(file.localUri, {
        conversationId: file.conversationId,
        keyEpoch: storedAs.key_epoch,
      }),
    })
    .select('*')
    .single();
  if (error?.code === '23505') return findStored(file);
  if (error)
    throw new UploadError(error.message, isPermanent(error.code, status), {
      cause: error,
    });
  return remoteAttachment.read(data);
}

async function upload(file: QueuedFile): Promise<void> {
  // Nobody, or already the next person.
  if ((await currentUserId()) !== file.senderId)
    throw new UploadError('Not signed in', false);
  let row = await findStored(file);
  if (!row) {
    if (!(await files.infoAsync(file.localUri)))
      throw new UploadError('The file is no longer on this phone', true);
    const chat = await settleEncryptionState(file.conversationId);
    if (!chat) throw new UploadError('You are no longer in this chat.', true);
    row = await attach(file, await store(file, chat.version));
  }
  if (!row) throw new UploadError('The server did not take the file', false);
  await finishUpload(file, row);
}

/** True when the file has arrived. */
async function tryUpload(file: QueuedFile): Promise<boolean> {
  try {
    await during('media upload', () => upload(file));
    return true;
  } catch (error) {
    console.warn('[mediaUploadQueue] upload failed:', error);
    const reason = error instanceof Error ? error.message : String(error);
    if (error instanceof UploadError && error.permanent)
      await refuseUpload(file, reason);
    else
      await postponeUpload(file, {
        attempts: file.attempts + 1,
        nextAttemptAt: new Date(Date.now() + retryDelay(file.attempts + 1)),
        error: reason,
      });
    return false;
  }
}

async function drain(): Promise<void> {
  let arrived: number;
  do {
    arrived = 0;
    for (const file of await listDueUploads()) {
      if (await tryUpload(file)) arrived += 1;
      chatsChanged([file.conversationId]);
    }
  } while (arrived > 0);
}

/**
 * Sends the files whose messages the server has. Never fails: what didn't go
 * out stays there for the next pass.
 */
export const processMediaUploadQueueOnce = coalesced(async () => {
  try {
    await drain();
  } catch (error) {
    if (!invalidateDatabaseHandle(error))
      console.error('[mediaUploadQueue] Upload pass failed:', error);
  }
});

let stopWorker: (() => void) | null = null;

export function startMediaUploadWorker(periodMs = PERIOD_MS): void {
  stopWorker ??= repeatEvery(periodMs, processMediaUploadQueueOnce);
}

/** A pass that runs goes on to its end. */
export function stopMediaUploadWorker(): void {
  stopWorker?.();
  stopWorker = null;
}
