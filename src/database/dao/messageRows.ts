import { type MessageKind, typesWhere } from '../messageKinds';
import type { Message, MessageType, SyncStatus } from '../records';
import { IS_HISTORY_FILE } from '../schema';
import { BROUGHT_HISTORY } from './importedMessagesDao';

/** As the table holds it: in an encrypted chat the content is still sealed. */
export type StoredMessage = Omit<Message, 'content'> & {
  storedContent: string | null;
};

/** A row of `messages` as every read selects it. */
export type MessageRow = {
  id: string;
  client_message_id: string;
  conversation_id: string;
  sender_id: string;
  message_type: MessageType;
  content: string | null;
  encryption_version: number;
  key_epoch: number;
  reply_to_message_id: string | null;
  edited_at: string | null;
  deleted_at: string | null;
  expires_at: string | null;
  created_at: string;
  sync_status: SyncStatus;
  refusal: string | null;
  pinned_at: string | null;
  starred: number;
  brings_history: 0 | 1 | null;
};

/** Kinds of messages as the list of constants that stands in a statement. */
export const typesInSql = (isMeant: (kind: MessageKind) => boolean): string =>
  typesWhere(isMeant)
    .map((type) => `'${type}'`)
    .join(', ');

const WITHOUT_FILE = typesInSql(({ file }) => file === null);

/** From this count on a message is no longer tried: the server refused it. */
export const REFUSED = 8;
/** From this count on an upload is no longer tried: the server refused the file. */
export const UPLOAD_REFUSED = 6;

/**
 * Of the table under the name m. An own message is on its way until its file is
 * on the server, whatever others have received of it.
 */
export const SYNC_STATUS = `CASE
  WHEN m.message_type IN (${WITHOUT_FILE}) OR m.sync_status = 'failed'
  THEN m.sync_status
  ELSE COALESCE((
    SELECT CASE WHEN upload.attempt_count < ${UPLOAD_REFUSED}
      THEN 'sending' ELSE 'failed' END
    FROM media_upload_queue AS upload
    WHERE upload.client_message_id = m.client_message_id), m.sync_status) END`;

/** Begins reasons that the phone itself gives, for people to read. */
export const OWN_REASON = 'phone:';

/**
 * What was said when the message m or its file was refused for good, or what holds
 * it back: the first that waits in a chat holds all behind it.
 */
const REFUSAL = `COALESCE(CASE m.sync_status
    WHEN 'failed' THEN (SELECT last_error FROM outbox
      WHERE client_message_id = m.client_message_id)
    WHEN 'sending' THEN (SELECT last_error FROM outbox
      WHERE conversation_id = m.conversation_id AND attempt_count < ${REFUSED}
        AND last_error LIKE '${OWN_REASON}%')
  END, (
    SELECT last_error FROM media_upload_queue
    WHERE m.message_type NOT IN (${WITHOUT_FILE})
      AND client_message_id = m.client_message_id
      AND attempt_count >= ${UPLOAD_REFUSED}))`;

/** Until its file was looked at, only that one's name tells it from other documents. */
const BRINGS_HISTORY = `CASE m.message_type WHEN 'document' THEN EXISTS (
  SELECT 1 FROM attachments
  WHERE message_id = m.id AND ${IS_HISTORY_FILE}
    AND ${BROUGHT_HISTORY} IS NOT 0) END`;

/** Of the table under the name m. */
export const MESSAGE_COLUMNS = `m.id, m.client_message_id, m.conversation_id, m.sender_id,
  m.message_type, m.content, m.encryption_version, m.key_epoch,
  m.reply_to_message_id, m.edited_at, m.deleted_at, m.expires_at, m.created_at,
  ${SYNC_STATUS} AS sync_status, ${REFUSAL} AS refusal,
  m.pinned_at, m.starred, ${BRINGS_HISTORY} AS brings_history`;

export const rowToMessage = (row: MessageRow): StoredMessage => ({
  id: row.id,
  clientMessageId: row.client_message_id,
  conversationId: row.conversation_id,
  senderId: row.sender_id,
  messageType: row.message_type,
  storedContent: row.content,
  encryptionVersion: row.encryption_version,
  keyEpoch: row.key_epoch,
  replyToMessageId: row.reply_to_message_id,
  editedAt: row.edited_at,
  deletedAt: row.deleted_at,
  expiresAt: row.expires_at,
  createdAt: row.created_at,
  syncStatus: row.sync_status,
  refusal: row.refusal,
  pinnedAt: row.pinned_at,
  starred: row.starred === 1,
  ...(row.brings_history === 1 && { bringsHistory: true }),
});

export const NOT_EXPIRED = '(m.expires_at IS NULL OR m.expires_at > ?)';
/** Server times are unique within a chat; the ids order what the phone wrote. */
export const NEWEST_FIRST = 'm.created_at DESC, m.client_message_id DESC';
