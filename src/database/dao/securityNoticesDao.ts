import { getDatabase } from '../client';
import { personName } from './personName';

export type SecurityNotice = {
  id: string;
  conversationId: string;
  userId: string;
  kind: string;
  /** Empty while the person's name isn't here. */
  userName: string;
  createdAt: string;
};

type NoticeRow = {
  id: string;
  conversation_id: string;
  user_id: string;
  kind: string;
  created_at: string;
  user_name: string | null;
};

/** Newest first. `before`: only those older than this place of the chat. */
export async function readSecurityNotices(
  conversationId: string,
  {
    limit,
    before,
  }: {
    limit: number;
    before: { createdAt: string; clientMessageId: string } | null;
  },
): Promise<SecurityNotice[]> {
  const db = await getDatabase();
  const rows = await db.getAllAsync<NoticeRow>(
    `SELECT notice.*, ${personName('notice.user_id')} AS user_name
     FROM security_notices AS notice
     WHERE notice.conversation_id = ?
       AND (notice.created_at, notice.id) < (?, ?)
     ORDER BY notice.created_at DESC, notice.id DESC LIMIT ?`,
    [
      conversationId,
      before?.createdAt ?? '~',
      before?.clientMessageId ?? '',
      limit,
    ],
  );
  return rows.map((row) => ({
    id: row.id,
    conversationId: row.conversation_id,
    userId: row.user_id,
    kind: row.kind,
    userName: row.user_name ?? '',
    createdAt: row.created_at,
  }));
}
