/*
 * Reads messages from the local database for searching and for the list of starred ones, leaving
 * out what is deleted or expired at the caller's `now`. The content comes back as stored, in an
 * encrypted chat still sealed, so no statement here looks for words in it. Reads across chats also
 * select the chat's name and kind, from which `toTitled` makes a title.
 */
import { t } from '../../i18n';
import { getDatabase } from '../client';
import type { ConversationKind } from '../records';
import {
  MESSAGE_COLUMNS,
  type MessageRow,
  NEWEST_FIRST,
  NOT_EXPIRED,
  rowToMessage,
  type StoredMessage,
} from './messageRows';
import { CHAT_NAME, personName } from './personName';

/** The newest messages of a chat that have something to search in. */
export async function readMessagesWithContent(
  conversationId: string,
  {
    limit,
    now,
    onlyTexts = false,
  }: { limit: number; now: string; onlyTexts?: boolean },
): Promise<StoredMessage[]> {
  const db = await getDatabase();
  // The values follow the order of the question marks, and the one for `now` sits inside
  // NOT_EXPIRED. A message that expires exactly at `now` is already left out.
  const rows = await db.getAllAsync<MessageRow>(
    `SELECT ${MESSAGE_COLUMNS} FROM messages AS m
     WHERE m.conversation_id = ? AND m.deleted_at IS NULL
       AND m.content IS NOT NULL AND ${NOT_EXPIRED}
       ${onlyTexts ? `AND m.message_type = 'text'` : ''}
     ORDER BY ${NEWEST_FIRST} LIMIT ?`,
    [conversationId, now, limit],
  );
  return rows.map(rowToMessage);
}

const TITLED = `${MESSAGE_COLUMNS}, c.kind AS chat_kind, ${CHAT_NAME} AS chat_name`;

/**
 * Both are null when the LEFT JOIN in `readNewestTexts` finds no conversation for a message; its
 * title is then the general word for a chat.
 */
type TitledRow = MessageRow & {
  chat_kind: ConversationKind | null;
  chat_name: string | null;
};
export type TitledMessage = {
  message: StoredMessage;
  conversationTitle: string;
};

const toTitled = (row: TitledRow): TitledMessage => ({
  message: rowToMessage(row),
  conversationTitle:
    row.chat_name ??
    (row.chat_kind === 'group'
      ? t('groupInfo', 'group')
      : t('chatList', 'chat')),
});

/** The newest texts of all chats but those left out: all, or those before one of them. */
export async function readNewestTexts({
  limit,
  before,
  excludeConversationIds,
  now,
}: {
  limit: number;
  /**
   * To page backwards, pass the last message of the previous result.
   */
  before?: StoredMessage;
  excludeConversationIds: string[];
  now: string;
}): Promise<TitledMessage[]> {
  const db = await getDatabase();
  // Time and client id are compared as a pair, in the order of the sorting, so messages of the
  // same time are neither skipped nor repeated between pages. Without `before`, '~' sorts behind
  // any digit, so a time such as '2024-05-01' is below it and all texts qualify.
  const rows = await db.getAllAsync<TitledRow>(
    `SELECT ${TITLED}
     FROM messages AS m LEFT JOIN conversations AS c ON c.id = m.conversation_id
     WHERE m.message_type = 'text' AND m.deleted_at IS NULL
       AND m.content IS NOT NULL AND ${NOT_EXPIRED}
       AND m.conversation_id NOT IN (SELECT value FROM json_each(?))
       AND (m.created_at, m.client_message_id) < (?, ?)
     ORDER BY ${NEWEST_FIRST} LIMIT ?`,
    [
      now,
      JSON.stringify(excludeConversationIds),
      before?.createdAt ?? '~',
      before?.clientMessageId ?? '',
      limit,
    ],
  );
  return rows.map(toTitled);
}

/** The newest first; all of them without a limit. */
export async function readStarredMessages({
  limit = -1,
  excludeConversationIds,
  now,
}: {
  /**
   * SQLite takes a negative LIMIT as none.
   */
  limit?: number;
  excludeConversationIds: string[];
  now: string;
}): Promise<(TitledMessage & { senderName: string })[]> {
  const db = await getDatabase();
  // Unlike in `readNewestTexts`, a message without a stored conversation drops out here, and types
  // other than text are included.
  const rows = await db.getAllAsync<TitledRow & { sender_name: string | null }>(
    `SELECT ${TITLED}, ${personName('m.sender_id')} AS sender_name
     FROM messages AS m JOIN conversations AS c ON c.id = m.conversation_id
     WHERE m.starred = 1 AND m.deleted_at IS NULL AND ${NOT_EXPIRED}
       AND m.conversation_id NOT IN (SELECT value FROM json_each(?))
     ORDER BY m.created_at DESC LIMIT ?`,
    [now, JSON.stringify(excludeConversationIds), limit],
  );
  return rows.map((row) => ({
    ...toTitled(row),
    senderName: row.sender_name ?? t('starredScreen', 'unknownSender'),
  }));
}
