import type { SqlRunner, SqlValue } from '../../platform/sqlite.types';
import type { RemoteAttachment } from '../../services/backendRows';
import { getDatabase } from '../client';
import type { Attachment, Message, MessageType } from '../records';
import {
  type AttachmentRow,
  mergeRemoteAttachments,
  readWaveform,
} from './attachmentsDao';
import { leaveFile } from './heldFilesDao';
import { UPLOAD_REFUSED } from './messageRows';
import { handOverRecording } from './recordingsDao';

/**
 * What is still to be done with a picked file before its upload. `final_photo`
 * and `video`: nothing but a preview.
 */
export type Preparation = 'photo' | 'photo_hd' | 'final_photo' | 'video';

/** A file that goes out with a message. It lies in the media folder already. */
export type OutgoingFile = Pick<
  Attachment,
  | 'storageBucket'
  | 'mimeType'
  | 'byteSize'
  | 'durationMs'
  | 'waveform'
  | 'width'
  | 'height'
  | 'thumbnail'
  | 'fileName'
> & { localUri: string; preparation: Preparation | null };

/**
 * Stores a new message's file and its place in the queue. The file's id is the
 * message's own until the server gives it another.
 */
export async function queueFile(
  tx: SqlRunner,
  {
    conversationId,
    clientMessageId,
  }: Pick<Message, 'conversationId' | 'clientMessageId'>,
  file: OutgoingFile,
): Promise<void> {
  const now = new Date().toISOString();
  const columns = `conversation_id, storage_bucket, mime_type, byte_size,
    duration_ms, waveform, width, height, thumbnail, file_name, local_uri,
    created_at`;
  const values = [
    conversationId,
    file.storageBucket,
    file.mimeType,
    file.byteSize,
    file.durationMs,
    file.waveform && JSON.stringify(file.waveform),
    file.width,
    file.height,
    file.thumbnail,
    file.fileName,
    file.localUri,
    now,
  ];
  const places = values.map(() => '?').join(', ');
  await tx.runAsync(
    `INSERT INTO attachments (${columns}, id, message_id, storage_path)
     VALUES (${places}, ?, ?, '')`,
    [...values, clientMessageId, clientMessageId],
  );
  await tx.runAsync(
    `INSERT INTO media_upload_queue (${columns}, client_message_id,
       next_attempt_at, preparation) VALUES (${places}, ?, ?, ?)`,
    [...values, clientMessageId, now, file.preparation],
  );
  if (file.storageBucket === 'voice-notes')
    await handOverRecording(tx, file.localUri);
}

/**
 * How the file goes to the server. Kept before its first byte leaves, so that an
 * upload that breaks off goes on with the same bytes.
 */
export type UploadPlan = Pick<
  Attachment,
  | 'storagePath'
  | 'encryptionVersion'
  | 'keyEpoch'
  | 'cipherNonce'
  | 'cipherChunkBytes'
  | 'partCount'
  | 'digest'
>;

export type QueuedFile = OutgoingFile & {
  clientMessageId: string;
  conversationId: string;
  /** The server's, once that has the message. */
  messageId: string;
  messageType: MessageType;
  senderId: string;
  attempts: number;
  /** Null until an upload has begun. */
  plan: UploadPlan | null;
};

/** What it is on the server stands in its attachment, once an upload has begun. */
type QueueRow = Omit<
  AttachmentRow,
  | 'id'
  | 'local_uri'
  | 'storage_path'
  | 'file_deleted_at'
  | 'backed_up_at'
  | 'transcript'
> & {
  client_message_id: string;
  message_type: MessageType;
  sender_id: string;
  local_uri: string;
  storage_path: string | null;
  attempt_count: number;
  preparation: Preparation | null;
};

const rowToFile = (row: QueueRow): QueuedFile => ({
  clientMessageId: row.client_message_id,
  conversationId: row.conversation_id,
  messageId: row.message_id,
  messageType: row.message_type,
  senderId: row.sender_id,
  localUri: row.local_uri,
  storageBucket: row.storage_bucket,
  mimeType: row.mime_type,
  byteSize: row.byte_size,
  durationMs: row.duration_ms,
  waveform: readWaveform(row.waveform),
  width: row.width,
  height: row.height,
  thumbnail: row.thumbnail,
  fileName: row.file_name,
  attempts: row.attempt_count,
  preparation: row.preparation,
  plan: row.storage_path
    ? {
        storagePath: row.storage_path,
        encryptionVersion: row.encryption_version,
        keyEpoch: row.key_epoch,
        cipherNonce: row.cipher_nonce,
        cipherChunkBytes: row.cipher_chunk_bytes,
        partCount: row.part_count,
        digest: row.digest,
      }
    : null,
});

/** No wait is longer. One that seems to be means that the clock was set back. */
const LONGEST_WAIT_MS = 60_000;

/** The oldest that is due and fits the condition. */
async function readNext(
  condition: string,
  values: SqlValue[],
): Promise<QueuedFile | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<QueueRow>(
    `SELECT upload.*, m.id AS message_id, m.message_type, m.sender_id,
       own.storage_path, own.encryption_version, own.key_epoch,
       own.cipher_nonce, own.cipher_chunk_bytes, own.part_count, own.digest
     FROM media_upload_queue AS upload JOIN messages AS m
       ON m.conversation_id = upload.conversation_id
         AND m.client_message_id = upload.client_message_id
     LEFT JOIN attachments AS own ON own.message_id = m.id
     WHERE upload.attempt_count < ?
       AND NOT (upload.next_attempt_at > ? AND upload.next_attempt_at <= ?)
       AND ${condition}
     ORDER BY upload.created_at, upload.id LIMIT 1`,
    [
      UPLOAD_REFUSED,
      new Date().toISOString(),
      new Date(Date.now() + LONGEST_WAIT_MS).toISOString(),
      ...values,
    ],
  );
  return row && rowToFile(row);
}

/** A file follows its message. Both limits in bytes, the first one left out. */
export const readNextUpload = ([above, upTo]: [number, number]) =>
  readNext(
    `m.id <> m.client_message_id AND upload.preparation IS NULL
       AND upload.byte_size > ? AND upload.byte_size <= ?`,
    [above, upTo],
  );

export const readNextUnprepared = () =>
  readNext('upload.preparation IS NOT NULL', []);

export type PreparedFile = Pick<
  OutgoingFile,
  'localUri' | 'mimeType' | 'byteSize' | 'width' | 'height' | 'thumbnail'
>;

/**
 * From here on the message shows and sends this file. The one before goes, unless
 * another message uses it.
 */
export async function storePreparedFile(
  { conversationId, clientMessageId, localUri: before }: QueuedFile,
  file: PreparedFile,
): Promise<void> {
  const db = await getDatabase();
  const changes = `local_uri = ?, mime_type = ?, byte_size = ?, width = ?,
    height = ?, thumbnail = ?`;
  const values = [
    file.localUri,
    file.mimeType,
    file.byteSize,
    file.width,
    file.height,
    file.thumbnail,
  ];
  await db.withTransactionAsync(async (tx) => {
    await tx.runAsync(
      `UPDATE media_upload_queue SET ${changes}, preparation = NULL
       WHERE client_message_id = ?`,
      [...values, clientMessageId],
    );
    // The server may have given the message its own id meanwhile.
    await tx.runAsync(
      `UPDATE attachments SET ${changes} WHERE message_id = (
         SELECT id FROM messages
         WHERE conversation_id = ? AND client_message_id = ?)`,
      [...values, conversationId, clientMessageId],
    );
    if (before !== file.localUri) await leaveFile(tx, before);
  });
}

export async function storeUploadPlan(
  { messageId }: Pick<QueuedFile, 'messageId'>,
  plan: UploadPlan,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE attachments SET storage_path = ?, encryption_version = ?,
       key_epoch = ?, cipher_nonce = ?, cipher_chunk_bytes = ?, part_count = ?,
       digest = ? WHERE message_id = ?`,
    [
      plan.storagePath,
      plan.encryptionVersion,
      plan.keyEpoch,
      plan.cipherNonce,
      plan.cipherChunkBytes,
      plan.partCount,
      plan.digest,
      messageId,
    ],
  );
}

/** Where the file of a message that waits lies; null when none does. */
export async function readQueuedUri(
  clientMessageId: string,
): Promise<string | null> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ local_uri: string }>(
    'SELECT local_uri FROM media_upload_queue WHERE client_message_id = ?',
    [clientMessageId],
  );
  return row?.local_uri ?? null;
}

type FileName = Pick<QueuedFile, 'clientMessageId'>;

/** It has arrived: the server's row takes the place of this phone's own. */
export async function finishUpload(
  { clientMessageId }: FileName,
  row: RemoteAttachment,
): Promise<void> {
  const db = await getDatabase();
  await db.withTransactionAsync(async (tx) => {
    const { changes } = await tx.runAsync(
      'DELETE FROM media_upload_queue WHERE client_message_id = ?',
      [clientMessageId],
    );
    // Otherwise it was deleted meanwhile, with its message.
    if (changes > 0) await mergeRemoteAttachments(tx, [row]);
  });
}

/** It stays queued, however often it has failed, unless it was refused meanwhile. */
export async function postponeUpload(
  { clientMessageId }: FileName,
  {
    attempts,
    nextAttemptAt,
    error,
  }: { attempts: number; nextAttemptAt: Date; error: string },
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE media_upload_queue
     SET attempt_count = ?, next_attempt_at = ?, last_error = ?
     WHERE client_message_id = ? AND attempt_count < ?`,
    [
      Math.min(attempts, UPLOAD_REFUSED - 1),
      nextAttemptAt.toISOString(),
      error,
      clientMessageId,
      UPLOAD_REFUSED,
    ],
  );
}

/** All that is queued: the server takes no file from this account at the moment. */
export async function postponeAllUploads(): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    'UPDATE media_upload_queue SET next_attempt_at = ? WHERE attempt_count < ?',
    [new Date(Date.now() + LONGEST_WAIT_MS).toISOString(), UPLOAD_REFUSED],
  );
}

/** For good: it stays where it is until the person tries again. */
export async function refuseUpload(
  { clientMessageId }: FileName,
  error: string,
): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    `UPDATE media_upload_queue SET attempt_count = ?, last_error = ?
     WHERE client_message_id = ?`,
    [UPLOAD_REFUSED, error, clientMessageId],
  );
}

/** There is a way again, so nothing sits out the rest of its wait. */
export async function makeWaitingUploadsDue(): Promise<void> {
  const db = await getDatabase();
  await db.runAsync(
    'UPDATE media_upload_queue SET next_attempt_at = ? WHERE attempt_count < ?',
    [new Date().toISOString(), UPLOAD_REFUSED],
  );
}
