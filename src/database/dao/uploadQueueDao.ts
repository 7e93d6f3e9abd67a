import { digest } from '../../platform/digest';
import type { SqlRunner } from '../../platform/sqlite.types';
import type { Attachment, Message } from '../records';

/** What is still to be done with a picked file before its upload. */
export type Preparation = 'photo' | 'photo_hd' | 'video';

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

/** Stores a new message's file and its place in the queue. */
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
    [...values, digest.randomUUID(), clientMessageId],
  );
  await tx.runAsync(
    `INSERT INTO media_upload_queue (${columns}, client_message_id,
       next_attempt_at, preparation) VALUES (${places}, ?, ?, ?)`,
    [...values, clientMessageId, now, file.preparation],
  );
}
