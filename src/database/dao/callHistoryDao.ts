import { t } from '../../i18n';
import { digest } from '../../platform/digest';
import type { SqlRunner } from '../../platform/sqlite.types';
import type { RemoteMessage } from '../../services/backendRows';
import { callsChanged } from '../../services/callChanges';
import { parseCallEntry } from '../../services/callEntry';
import { getDatabase } from '../client';
import { personName } from './personName';

export type CallHistoryEntry = {
  /** That of the call, where it is known. */
  id: string;
  peerUserId: string;
  peerName: string;
  conversationId: string | null;
  callType: 'audio' | 'video';
  direction: 'outgoing' | 'incoming';
  status: 'completed' | 'missed' | 'declined' | 'cancelled';
  startedAt: string;
  durationSeconds: number;
};

/** As a list needs it. */
export type ListedCall = CallHistoryEntry & { avatarUrl: string | null };

type CallRow = {
  id: string;
  peer_user_id: string;
  name: string;
  avatar_url: string | null;
  conversation_id: string | null;
  call_type: CallHistoryEntry['callType'];
  direction: CallHistoryEntry['direction'];
  status: CallHistoryEntry['status'];
  started_at: string;
  duration_seconds: number;
};

const LISTED = 100;
const IS_MISSED = `direction = 'incoming' AND status IN ('missed', 'declined')`;

/**
 * A phone learns of a call from the call itself, from an invitation that ran out and
 * from the entry in the chat, in any order: whichever comes first stays.
 */
async function insertCall(
  db: SqlRunner,
  call: CallHistoryEntry,
): Promise<boolean> {
  const { changes } = await db.runAsync(
    `INSERT OR IGNORE INTO call_history (id, peer_user_id, peer_name,
       conversation_id, call_type, direction, status, started_at,
       duration_seconds)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      call.id,
      call.peerUserId,
      call.peerName,
      call.conversationId,
      call.callType,
      call.direction,
      call.status,
      // The server writes its times otherwise.
      new Date(call.startedAt).toISOString(),
      call.durationSeconds,
    ],
  );
  return changes > 0;
}

/** False when this call is there already. */
export async function recordCall({
  id = digest.randomUUID(),
  ...call
}: Omit<CallHistoryEntry, 'id'> & { id?: string }): Promise<boolean> {
  const isNew = await insertCall(await getDatabase(), { ...call, id });
  if (isNew) callsChanged();
  return isNew;
}

/** Whoever talked or declined needn't read of it in the chat. */
const noteKnown = (tx: SqlRunner, { id, created_at }: RemoteMessage) =>
  tx.runAsync(
    `INSERT OR IGNORE INTO local_message_state
       (message_id, is_read, read_at, created_at) VALUES (?1, 1, ?2, ?2)`,
    [id, created_at],
  );

/** True when one of the messages tells of a call that was new to this phone. */
export async function recordCallEntries(
  tx: SqlRunner,
  messages: RemoteMessage[],
  ownUserId: string,
): Promise<boolean> {
  let isAnyNew = false;
  for (const message of messages) {
    if (message.message_type !== 'system' || message.sender_id === ownUserId)
      continue;
    const entry = parseCallEntry(message.content);
    if (!entry) continue;
    const endedAt = Date.parse(message.created_at);
    const startedAt = new Date(endedAt - entry.duration * 1000);
    // Whatever it says, the messages around it must be stored.
    if (Number.isNaN(startedAt.getTime())) continue;
    const isNew = await insertCall(tx, {
      // The caller's phone gives the entry the id of the call.
      id: message.client_message_id,
      peerUserId: message.sender_id,
      peerName: '',
      conversationId: message.conversation_id,
      callType: entry.callType === 'video' ? 'video' : 'audio',
      direction: 'incoming',
      status: entry.outcome === 'completed' ? 'completed' : 'missed',
      startedAt: startedAt.toISOString(),
      durationSeconds: entry.duration,
    });
    isAnyNew ||= isNew;
    if (entry.outcome === 'completed' || entry.outcome === 'declined')
      await noteKnown(tx, message);
  }
  return isAnyNew;
}

async function listCalls(where: string): Promise<ListedCall[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<CallRow>(
    `SELECT *, COALESCE(${personName('peer_user_id')}, peer_name) AS name,
       (SELECT avatar_url FROM profiles WHERE id = peer_user_id) AS avatar_url
     FROM call_history WHERE ${where}
     ORDER BY started_at DESC LIMIT ${LISTED}`,
  );
  return rows.map((row) => ({
    id: row.id,
    peerUserId: row.peer_user_id,
    peerName: row.name || t('chat', 'wendralUser'),
    conversationId: row.conversation_id,
    callType: row.call_type,
    direction: row.direction,
    status: row.status,
    startedAt: row.started_at,
    durationSeconds: row.duration_seconds,
    avatarUrl: row.avatar_url,
  }));
}

/** The newest hundred, the last one first. */
export const getCallHistory = () => listCalls('true');
export const getMissedCalls = () => listCalls(IS_MISSED);

export async function countMissedCalls(since: string): Promise<number> {
  const db = await getDatabase();
  const row = await db.getFirstAsync<{ count: number }>(
    `SELECT COUNT(*) AS count FROM call_history
     WHERE ${IS_MISSED} AND started_at > ?`,
    [since],
  );
  return row?.count ?? 0;
}
