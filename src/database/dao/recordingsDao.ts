import type { SqlRunner } from '../../platform/sqlite.types';
import { getDatabase } from '../client';
import { leaveFile } from './heldFilesDao';
import { removeSyncState, writeSyncState } from './syncStateDao';

/** What somebody said in a chat, and hasn't sent or deleted yet. */
export type Recording = {
  /** Its file is named after it, too. */
  id: string;
  conversationId: string;
  localUri: string;
  /** Null while it is being recorded. */
  durationMs: number | null;
  waveform: number[];
  isViewOnce: boolean;
};

const ofChat = (conversationId: string) =>
  `key > 'recording:' AND key < 'recording;'
   AND json_extract(value, '$.conversationId') = ${conversationId}`;
const OF_CHAT = ofChat('?');

/** For a query in which the chat's id stands in the given column. */
export const hasRecording = (conversationId: string): string =>
  `EXISTS (SELECT 1 FROM sync_state WHERE ${ofChat(conversationId)})`;

/** Oldest first. */
export async function listRecordings(
  conversationId: string,
): Promise<Recording[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<{ value: string }>(
    `SELECT value FROM sync_state WHERE ${OF_CHAT} ORDER BY rowid`,
    [conversationId],
  );
  return rows.map(({ value }) => JSON.parse(value) as Recording);
}

export const saveRecording = (recording: Recording): Promise<void> =>
  writeSyncState(`recording:${recording.id}`, JSON.stringify(recording));

export const forgetRecording = ({ id }: Pick<Recording, 'id'>): Promise<void> =>
  removeSyncState(`recording:${id}`);

/** It goes out with a message from now on. */
export const handOverRecording = (
  tx: SqlRunner,
  localUri: string,
): Promise<unknown> =>
  tx.runAsync(
    `DELETE FROM sync_state WHERE key > 'recording:' AND key < 'recording;'
       AND json_extract(value, '$.localUri') = ?`,
    [localUri],
  );

/** Of a chat that was deleted while somebody spoke in it. */
export async function wasDeletedSince(
  conversationId: string,
  time: Date,
): Promise<boolean> {
  const db = await getDatabase();
  const row = await db.getFirstAsync(
    `SELECT 1 FROM deleted_conversations
     WHERE conversation_id = ? AND deleted_at >= ?`,
    [conversationId, time.toISOString()],
  );
  return row !== null;
}

export async function leaveRecordings(
  tx: SqlRunner,
  conversationId: string,
): Promise<void> {
  const left = await tx.getAllAsync<{ uri: string }>(
    `SELECT json_extract(value, '$.localUri') AS uri FROM sync_state
     WHERE ${OF_CHAT}`,
    [conversationId],
  );
  for (const { uri } of left) await leaveFile(tx, uri);
  await tx.runAsync(`DELETE FROM sync_state WHERE ${OF_CHAT}`, [
    conversationId,
  ]);
}
