/**
 * The columns of every table, one a line, as a new file has them. Times are
 * ISO-8601 texts in UTC, flags are 0 and 1, lists and payloads are JSON.
 */
const TABLES = {
  profiles: `
    id TEXT PRIMARY KEY NOT NULL
    username TEXT NOT NULL
    display_name TEXT NOT NULL
    avatar_url TEXT
    bio TEXT
    created_at TEXT NOT NULL
    updated_at TEXT NOT NULL`,
  conversations: `
    id TEXT PRIMARY KEY NOT NULL
    kind TEXT NOT NULL CHECK (kind IN ('direct', 'group'))
    title TEXT
    avatar_url TEXT
    description TEXT
    created_by TEXT NOT NULL
    admins_only_send INTEGER NOT NULL DEFAULT 0
    disappearing_seconds INTEGER
    slow_mode_seconds INTEGER NOT NULL DEFAULT 0
    encryption_version INTEGER NOT NULL DEFAULT 0
    current_epoch INTEGER NOT NULL DEFAULT 0
    created_at TEXT NOT NULL
    updated_at TEXT NOT NULL
    peer_user_id TEXT`,
  // Chats deleted on this phone only; a message newer than deleted_through
  // brings one back.
  deleted_conversations: `
    conversation_id TEXT PRIMARY KEY NOT NULL
    deleted_at TEXT NOT NULL
    deleted_through TEXT NOT NULL`,
  conversation_members: `
    conversation_id TEXT NOT NULL
    user_id TEXT NOT NULL
    role TEXT NOT NULL CHECK (role IN ('owner', 'admin', 'member'))
    joined_at TEXT NOT NULL
    last_read_message_id TEXT
    last_read_at TEXT
    unread_count INTEGER NOT NULL DEFAULT 0
    pinned_at TEXT
    archived_at TEXT
    muted_until TEXT
    PRIMARY KEY (conversation_id, user_id)`,
  // pinned_at and starred belong to this phone and never come from the server.
  messages: `
    id TEXT PRIMARY KEY NOT NULL
    client_message_id TEXT NOT NULL
    conversation_id TEXT NOT NULL
    sender_id TEXT NOT NULL
    message_type TEXT NOT NULL DEFAULT 'text'
    content TEXT
    encryption_version INTEGER NOT NULL DEFAULT 0
    key_epoch INTEGER NOT NULL DEFAULT 0
    reply_to_message_id TEXT
    edited_at TEXT
    deleted_at TEXT
    expires_at TEXT
    created_at TEXT NOT NULL
    sync_status TEXT NOT NULL DEFAULT 'sent' CHECK (sync_status IN ('sending', 'sent', 'delivered', 'read', 'failed'))
    pinned_at TEXT
    starred INTEGER NOT NULL DEFAULT 0
    UNIQUE (conversation_id, client_message_id)`,
  // Taken off this phone to make room: these come back, and nothing else of old.
  cleared_messages: `
    id TEXT PRIMARY KEY NOT NULL
    conversation_id TEXT NOT NULL
    sync_status TEXT NOT NULL`,
  // What other people's devices reported about this account's messages.
  message_receipts: `
    message_id TEXT NOT NULL
    user_id TEXT NOT NULL
    delivered_at TEXT
    read_at TEXT
    PRIMARY KEY (message_id, user_id)`,
  // What was read on this phone, known at once and offline.
  local_message_state: `
    message_id TEXT PRIMARY KEY NOT NULL
    is_read INTEGER NOT NULL DEFAULT 0
    read_at TEXT
    created_at TEXT NOT NULL`,
  call_history: `
    id TEXT PRIMARY KEY NOT NULL
    peer_user_id TEXT NOT NULL
    peer_name TEXT NOT NULL
    conversation_id TEXT
    call_type TEXT NOT NULL CHECK (call_type IN ('audio', 'video'))
    direction TEXT NOT NULL CHECK (direction IN ('outgoing', 'incoming', 'missed'))
    status TEXT NOT NULL CHECK (status IN ('completed', 'missed', 'declined', 'cancelled', 'busy'))
    started_at TEXT NOT NULL
    duration_seconds INTEGER NOT NULL DEFAULT 0`,
  status_updates: `
    id TEXT PRIMARY KEY NOT NULL
    author_id TEXT NOT NULL
    author_name TEXT NOT NULL
    kind TEXT NOT NULL CHECK (kind IN ('text', 'emoji'))
    content TEXT NOT NULL
    created_at TEXT NOT NULL`,
  message_reactions: `
    message_id TEXT NOT NULL
    user_id TEXT NOT NULL
    conversation_id TEXT NOT NULL
    emoji TEXT NOT NULL
    created_at TEXT NOT NULL
    PRIMARY KEY (message_id, user_id, emoji)`,
  outbox: `
    client_message_id TEXT PRIMARY KEY NOT NULL
    conversation_id TEXT NOT NULL
    payload TEXT NOT NULL
    attempt_count INTEGER NOT NULL DEFAULT 0
    next_attempt_at TEXT NOT NULL
    last_error TEXT
    created_at TEXT NOT NULL`,
  drafts: `
    conversation_id TEXT PRIMARY KEY NOT NULL
    content TEXT NOT NULL
    updated_at TEXT NOT NULL`,
  receipt_queue: `
    id INTEGER PRIMARY KEY AUTOINCREMENT
    conversation_id TEXT NOT NULL
    message_ids TEXT NOT NULL
    kind TEXT NOT NULL CHECK (kind IN ('delivered', 'read'))
    attempt_count INTEGER NOT NULL DEFAULT 0
    next_attempt_at TEXT NOT NULL
    last_error TEXT
    created_at TEXT NOT NULL`,
  conversation_sync_cursors: `
    conversation_id TEXT PRIMARY KEY NOT NULL
    last_synced_created_at TEXT NOT NULL
    updated_at TEXT NOT NULL`,
  // The flaw, 'unsigned' or 'unchecked', keeps new texts from being sealed with it.
  local_session_keys: `
    conversation_id TEXT NOT NULL
    key_epoch INTEGER NOT NULL
    session_key TEXT NOT NULL
    flaw TEXT
    PRIMARY KEY (conversation_id, key_epoch)`,
  sync_state: `
    key TEXT PRIMARY KEY NOT NULL
    value TEXT NOT NULL`,
  phone_contacts: `
    user_id TEXT PRIMARY KEY NOT NULL
    phone TEXT NOT NULL
    contact_name TEXT NOT NULL
    source TEXT NOT NULL CHECK (source IN ('address_book', 'manual'))
    updated_at TEXT NOT NULL`,
  // Earlier releases noted here whom they gave a key. Now the server says who lacks one.
  provisioned_device_keys: `
    conversation_id TEXT NOT NULL
    key_epoch INTEGER NOT NULL
    device_id TEXT NOT NULL
    created_at TEXT NOT NULL
    PRIMARY KEY (conversation_id, key_epoch, device_id)`,
  attachments: `
    id TEXT PRIMARY KEY NOT NULL
    message_id TEXT NOT NULL
    conversation_id TEXT NOT NULL
    storage_bucket TEXT NOT NULL
    storage_path TEXT NOT NULL
    mime_type TEXT NOT NULL
    byte_size INTEGER NOT NULL
    duration_ms INTEGER
    width INTEGER
    height INTEGER
    waveform TEXT
    thumbnail TEXT
    file_name TEXT
    cipher_nonce TEXT
    encryption_version INTEGER NOT NULL DEFAULT 0
    key_epoch INTEGER
    cipher_chunk_bytes INTEGER
    part_count INTEGER NOT NULL DEFAULT 1
    local_uri TEXT
    file_deleted_at TEXT
    copy_acked INTEGER NOT NULL DEFAULT 0
    backed_up_at TEXT
    digest TEXT
    created_at TEXT NOT NULL`,
  media_upload_queue: `
    id INTEGER PRIMARY KEY AUTOINCREMENT
    client_message_id TEXT NOT NULL UNIQUE
    conversation_id TEXT NOT NULL
    local_uri TEXT NOT NULL
    storage_bucket TEXT NOT NULL
    mime_type TEXT NOT NULL
    byte_size INTEGER NOT NULL
    duration_ms INTEGER
    waveform TEXT
    width INTEGER
    height INTEGER
    thumbnail TEXT
    attempt_count INTEGER NOT NULL DEFAULT 0
    next_attempt_at TEXT NOT NULL
    last_error TEXT
    preparation TEXT
    created_at TEXT NOT NULL`,
  view_once_state: `
    message_id TEXT PRIMARY KEY NOT NULL
    opened_at TEXT
    synced INTEGER NOT NULL DEFAULT 0
    peer_opened_at TEXT`,
  conversation_topics: `
    conversation_id TEXT NOT NULL
    name TEXT NOT NULL
    name_key TEXT NOT NULL
    created_at TEXT NOT NULL
    last_used_at TEXT NOT NULL
    archived_at TEXT
    PRIMARY KEY (conversation_id, name_key)`,
  todos: `
    id TEXT PRIMARY KEY NOT NULL
    owner_id TEXT NOT NULL
    title TEXT NOT NULL
    done INTEGER NOT NULL DEFAULT 0
    due_at TEXT
    created_at TEXT NOT NULL
    updated_at TEXT NOT NULL
    completed_at TEXT
    deleted_at TEXT
    dirty INTEGER NOT NULL DEFAULT 1
    assignee_id TEXT
    conversation_id TEXT
    message_id TEXT
    chat_title TEXT`,
  todo_sync_state: `
    owner_id TEXT PRIMARY KEY NOT NULL
    pulled_at TEXT NOT NULL`,
  imported_messages: `
    import_id TEXT NOT NULL
    seq INTEGER NOT NULL
    conversation_id TEXT NOT NULL
    author TEXT
    sender_id TEXT
    sent_at TEXT NOT NULL
    body TEXT NOT NULL DEFAULT ''
    media_kind TEXT
    file_name TEXT
    PRIMARY KEY (import_id, seq)`,
  history_imports: `
    attachment_id TEXT PRIMARY KEY NOT NULL
    import_id TEXT NOT NULL
    conversation_id TEXT NOT NULL
    done_at TEXT NOT NULL`,
  pinned_devices: `
    device_id TEXT PRIMARY KEY NOT NULL
    user_id TEXT NOT NULL
    signing_public_key TEXT
    kx_public_key TEXT
    signs_since TEXT
    first_seen_at TEXT NOT NULL
    changed_at TEXT
    platform TEXT`,
  security_notices: `
    id TEXT PRIMARY KEY NOT NULL
    conversation_id TEXT NOT NULL
    user_id TEXT NOT NULL
    kind TEXT NOT NULL
    created_at TEXT NOT NULL`,
};

type TableName = keyof typeof TABLES;

const INDEXES = {
  idx_profiles_username: 'profiles (username)',
  idx_conversations_updated: 'conversations (updated_at DESC)',
  idx_members_user: 'conversation_members (user_id)',
  idx_messages_conversation_created:
    'messages (conversation_id, created_at DESC)',
  // Counts a chat's unread messages without reading the messages themselves.
  idx_messages_unread: 'messages (conversation_id, sender_id, deleted_at)',
  idx_call_history_started: 'call_history (started_at DESC)',
  idx_status_author: 'status_updates (author_id, created_at DESC)',
  idx_reactions_message: 'message_reactions (message_id)',
  idx_receipt_queue_due: 'receipt_queue (next_attempt_at)',
  attachments_message_idx: 'attachments (message_id)',
  media_upload_queue_next_attempt_idx: 'media_upload_queue (next_attempt_at)',
  idx_imported_messages_chat:
    'imported_messages (conversation_id, sent_at DESC)',
  idx_pinned_devices_user: 'pinned_devices (user_id)',
  idx_security_notices_chat:
    'security_notices (conversation_id, created_at DESC)',
};

/** `without`: columns that an older release didn't have yet. */
function table(name: TableName, without: string[] = []): string {
  const columns = TABLES[name]
    .trim()
    .split(/\n\s*/)
    .filter((column) => !without.includes(column.split(' ', 1)[0] ?? ''));
  return `CREATE TABLE IF NOT EXISTS ${name} (${columns.join(', ')})`;
}

const index = (name: keyof typeof INDEXES) =>
  `CREATE INDEX IF NOT EXISTS ${name} ON ${INDEXES[name]}`;

const column = (name: TableName, definition: string) =>
  `ALTER TABLE ${name} ADD COLUMN ${definition}`;

/** What a new file gets before the migrations run over it. */
export const CREATE_TABLES_SQL = [
  ...(Object.keys(TABLES) as TableName[]).map((name) => table(name)),
  ...(Object.keys(INDEXES) as (keyof typeof INDEXES)[]).map(index),
].join(';\n');

/**
 * Brings a file of any release up to date; new files run it too. The number of
 * statements is the schema version, which backups carry as well: nothing here
 * is ever changed, moved or removed, and every statement must be harmless when
 * repeated. A change of the schema goes into the tables above and to the end
 * of this list.
 */
export const MIGRATION_SQL: readonly string[] = [
  table('attachments', [
    'cipher_chunk_bytes',
    'part_count',
    'backed_up_at',
    'digest',
  ]),
  index('attachments_message_idx'),
  table('media_upload_queue', ['preparation']),
  index('media_upload_queue_next_attempt_idx'),
  column('attachments', 'thumbnail TEXT'),
  column('media_upload_queue', 'width INTEGER'),
  column('media_upload_queue', 'height INTEGER'),
  column('media_upload_queue', 'thumbnail TEXT'),
  column('attachments', 'file_name TEXT'),
  column('media_upload_queue', 'file_name TEXT'),
  table('local_message_state'),
  table('call_history'),
  index('idx_call_history_started'),
  table('status_updates'),
  index('idx_status_author'),
  column('messages', 'pinned_at TEXT'),
  column('messages', 'starred INTEGER NOT NULL DEFAULT 0'),
  column('conversations', 'slow_mode_seconds INTEGER NOT NULL DEFAULT 0'),
  table('deleted_conversations'),
  index('idx_messages_unread'),
  table('provisioned_device_keys'),
  column('conversations', 'peer_user_id TEXT'),
  table('phone_contacts'),
  table('view_once_state'),
  table('conversation_topics', ['archived_at']),
  column('attachments', 'file_deleted_at TEXT'),
  column('attachments', 'copy_acked INTEGER NOT NULL DEFAULT 0'),
  table('todos', [
    'assignee_id',
    'conversation_id',
    'message_id',
    'chat_title',
  ]),
  table('todo_sync_state'),
  column('attachments', 'cipher_chunk_bytes INTEGER'),
  column('todos', 'assignee_id TEXT'),
  column('todos', 'conversation_id TEXT'),
  column('todos', 'message_id TEXT'),
  column('todos', 'chat_title TEXT'),
  column('attachments', 'part_count INTEGER NOT NULL DEFAULT 1'),
  column('conversation_topics', 'archived_at TEXT'),
  `CREATE INDEX IF NOT EXISTS idx_messages_pinned
     ON messages (conversation_id, pinned_at DESC) WHERE pinned_at IS NOT NULL`,
  column('attachments', 'backed_up_at TEXT'),
  table('imported_messages'),
  index('idx_imported_messages_chat'),
  table('history_imports'),
  table('pinned_devices', ['platform']),
  index('idx_pinned_devices_user'),
  table('security_notices'),
  index('idx_security_notices_chat'),
  // Earlier releases marked files in several parts as removed.
  `UPDATE attachments SET file_deleted_at = NULL
     WHERE part_count > 1 AND file_deleted_at IS NOT NULL`,
  column('local_session_keys', 'flaw TEXT'),
  column('attachments', 'digest TEXT'),
  column('media_upload_queue', 'preparation TEXT'),
  table('cleared_messages'),
  column('pinned_devices', 'platform TEXT'),
];

export const IS_HISTORY_FILE = "file_name GLOB 'wendral-chat-history-*.json'";

/**
 * Indexes and tables that can be made anew from the rest at any time. They are
 * completed at every opening, so they can change without a migration; a backup
 * may lack them.
 */
export const DERIVED_SQL: readonly string[] = [
  `CREATE INDEX IF NOT EXISTS idx_messages_expiring
     ON messages (expires_at) WHERE expires_at IS NOT NULL`,
  // Search and receipts look at the newest messages of all chats.
  `CREATE INDEX IF NOT EXISTS idx_messages_created
     ON messages (created_at DESC)`,
  `CREATE INDEX IF NOT EXISTS idx_messages_starred
     ON messages (created_at DESC) WHERE starred = 1`,
  // What the server doesn't have yet stands at the end of its chat.
  `CREATE INDEX IF NOT EXISTS idx_messages_waiting
     ON messages (conversation_id, created_at DESC) WHERE id = client_message_id`,
  // Each start looks for missing files and keys, and few messages are read for it.
  `CREATE INDEX IF NOT EXISTS idx_messages_with_more
     ON messages (created_at DESC) WHERE message_type <> 'text'`,
  `CREATE INDEX IF NOT EXISTS idx_messages_keys
     ON messages (conversation_id, key_epoch)
     WHERE encryption_version > 0 AND content IS NOT NULL AND deleted_at IS NULL`,
  // Rows of files carry their previews: to look through all of them for each file
  // that comes or goes would take too long.
  `CREATE INDEX IF NOT EXISTS idx_files_here
     ON attachments (local_uri) WHERE local_uri IS NOT NULL`,
  `CREATE INDEX IF NOT EXISTS idx_files_missing
     ON attachments (file_deleted_at, id) WHERE local_uri IS NULL`,
  `CREATE INDEX IF NOT EXISTS idx_files_unreported
     ON attachments (created_at DESC) WHERE copy_acked = 0 AND local_uri IS NOT NULL`,
  // All that lists of a chat's files say, for the same reason.
  `CREATE INDEX IF NOT EXISTS idx_files_of_chat
     ON attachments (conversation_id, message_id, encryption_version,
       storage_path, id, mime_type, byte_size, file_name)`,
  // Each chat that opens looks for them.
  `CREATE INDEX IF NOT EXISTS idx_history_files
     ON attachments (conversation_id) WHERE ${IS_HISTORY_FILE}`,
  `CREATE INDEX IF NOT EXISTS idx_history_imports
     ON history_imports (import_id)`,
  `CREATE INDEX IF NOT EXISTS idx_todos_message
     ON todos (message_id) WHERE message_id IS NOT NULL`,
  `CREATE INDEX IF NOT EXISTS idx_todos_unsent ON todos (id) WHERE dirty <> 0`,
  // Texts are sealed, so each is opened once to learn its topic: in chats that are
  // read by topic, from the newest back to the place that stands here.
  `CREATE TABLE IF NOT EXISTS sorted_chats (
     conversation_id TEXT PRIMARY KEY NOT NULL,
     created_at TEXT NOT NULL, client_message_id TEXT NOT NULL
   ) WITHOUT ROWID`,
  // Only messages with a topic, and as null those that came or changed since. "#"
  // is no topic: no key opens the text yet.
  `CREATE TABLE IF NOT EXISTS message_topics (
     conversation_id TEXT NOT NULL, client_message_id TEXT NOT NULL,
     created_at TEXT NOT NULL, topic_key TEXT,
     PRIMARY KEY (conversation_id, client_message_id)
   ) WITHOUT ROWID`,
  `CREATE INDEX IF NOT EXISTS idx_message_topics_created
     ON message_topics (conversation_id, topic_key, created_at)`,
  ...(
    [
      ['added', 'INSERT', 'true'],
      ['changed', 'UPDATE OF content', 'NEW.content IS NOT OLD.content'],
    ] as const
  ).map(
    ([name, change, condition]) =>
      `CREATE TRIGGER IF NOT EXISTS topic_of_${name}_message
       AFTER ${change} ON messages WHEN ${condition} AND EXISTS (
         SELECT 1 FROM sorted_chats WHERE conversation_id = NEW.conversation_id)
       BEGIN
         INSERT INTO message_topics
         VALUES (NEW.conversation_id, NEW.client_message_id, NEW.created_at, NULL)
         ON CONFLICT (conversation_id, client_message_id)
         DO UPDATE SET topic_key = NULL;
       END`,
  ),
  // The server gives its own time to what it receives.
  `CREATE TRIGGER IF NOT EXISTS topic_of_sent_message
   AFTER UPDATE OF created_at ON messages WHEN NEW.created_at <> OLD.created_at
   BEGIN
     UPDATE message_topics SET created_at = NEW.created_at
     WHERE conversation_id = NEW.conversation_id
       AND client_message_id = NEW.client_message_id;
   END`,
  `CREATE TRIGGER IF NOT EXISTS topic_of_removed_message AFTER DELETE ON messages
   BEGIN
     DELETE FROM message_topics WHERE conversation_id = OLD.conversation_id
       AND client_message_id = OLD.client_message_id;
   END`,
  // A good key may also take the place of one that doesn't open.
  ...(
    [
      ['topics_behind_key', 'INSERT'],
      ['topics_behind_replaced_key', 'UPDATE OF session_key'],
    ] as const
  ).map(
    ([name, change]) =>
      `CREATE TRIGGER IF NOT EXISTS ${name} AFTER ${change} ON local_session_keys
       BEGIN
         UPDATE message_topics SET topic_key = NULL
         WHERE conversation_id = NEW.conversation_id AND topic_key = '#';
       END`,
  ),
  // Counting the unread messages of every chat anew takes too long for a
  // repaint, so the triggers below keep the numbers. They count by sender: the
  // schema doesn't know whose phone this is.
  `CREATE TABLE IF NOT EXISTS unread_counts (
     conversation_id TEXT NOT NULL, sender_id TEXT NOT NULL,
     unread INTEGER NOT NULL, PRIMARY KEY (conversation_id, sender_id)
   ) WITHOUT ROWID`,
  `INSERT INTO unread_counts
     SELECT conversation_id, sender_id, COUNT(*)
     FROM (SELECT 1 WHERE NOT EXISTS (SELECT 1 FROM unread_counts))
     CROSS JOIN messages
     WHERE deleted_at IS NULL
       AND id NOT IN (SELECT message_id FROM local_message_state WHERE is_read = 1)
     GROUP BY conversation_id, sender_id`,
  // A file belongs to its message under whatever id that has.
  `CREATE TRIGGER IF NOT EXISTS file_of_renamed_message
   AFTER UPDATE OF id ON messages WHEN OLD.id <> NEW.id
   BEGIN
     UPDATE attachments SET message_id = NEW.id WHERE message_id = OLD.id;
   END`,
  // What was refused, or waited in a backup, may have arrived all the same.
  `CREATE TRIGGER IF NOT EXISTS refused_message_arrived
   AFTER UPDATE OF id ON messages WHEN OLD.id <> NEW.id
   BEGIN
     DELETE FROM outbox
     WHERE client_message_id = NEW.client_message_id AND attempt_count >= 8;
   END`,
  // Until it is on the server, a file has the id of its message.
  `CREATE TRIGGER IF NOT EXISTS refused_file_arrived AFTER INSERT ON attachments
   WHEN EXISTS (SELECT 1 FROM media_upload_queue WHERE attempt_count >= 6)
   BEGIN
     DELETE FROM media_upload_queue
     WHERE attempt_count >= 6 AND client_message_id <> NEW.id
       AND client_message_id = (
         SELECT client_message_id FROM messages WHERE id = NEW.message_id);
   END`,
  // So does a task, and the server is to learn of it.
  `CREATE TRIGGER IF NOT EXISTS task_of_renamed_message
   AFTER UPDATE OF id ON messages WHEN OLD.id <> NEW.id
   BEGIN
     UPDATE todos SET message_id = NEW.id, dirty = dirty | 32
     WHERE message_id = OLD.id;
   END`,
  // The file itself can only go afterwards, also when the application ends here.
  `CREATE TRIGGER IF NOT EXISTS file_left_over AFTER DELETE ON attachments
   WHEN OLD.local_uri IS NOT NULL
   BEGIN
     INSERT OR IGNORE INTO sync_state (key, value)
     VALUES ('left:' || OLD.local_uri, '');
   END`,
  // The server gives an own file another row.
  `CREATE TRIGGER IF NOT EXISTS transcript_of_removed_file
   AFTER DELETE ON attachments WHEN EXISTS (
     SELECT 1 FROM sync_state WHERE key = 'transcript:' || OLD.id)
   BEGIN
     INSERT OR IGNORE INTO sync_state (key, value)
     SELECT 'transcript:' || a.id, state.value
     FROM attachments AS a JOIN sync_state AS state
       ON state.key = 'transcript:' || OLD.id
     WHERE a.message_id = OLD.message_id;
     DELETE FROM sync_state WHERE key = 'transcript:' || OLD.id;
   END`,
  `CREATE TRIGGER IF NOT EXISTS file_of_emptied_message
   AFTER UPDATE OF deleted_at ON messages
   WHEN OLD.deleted_at IS NULL AND NEW.deleted_at IS NOT NULL
   BEGIN
     DELETE FROM attachments WHERE message_id = NEW.id;
     DELETE FROM media_upload_queue
     WHERE client_message_id = NEW.client_message_id;
   END`,
  // It was cleared away, and deleted before it came back.
  `CREATE TRIGGER IF NOT EXISTS file_of_empty_message AFTER INSERT ON messages
   WHEN NEW.deleted_at IS NOT NULL
   BEGIN
     DELETE FROM attachments WHERE message_id = NEW.id;
   END`,
  `CREATE TRIGGER IF NOT EXISTS unread_message_added AFTER INSERT ON messages
   WHEN NEW.deleted_at IS NULL AND NOT EXISTS (
     SELECT 1 FROM local_message_state WHERE message_id = NEW.id AND is_read = 1)
   BEGIN
     INSERT INTO unread_counts VALUES (NEW.conversation_id, NEW.sender_id, 1)
     ON CONFLICT (conversation_id, sender_id) DO UPDATE SET unread = unread + 1;
   END`,
  `CREATE TRIGGER IF NOT EXISTS unread_message_emptied
   AFTER UPDATE OF deleted_at ON messages
   WHEN OLD.deleted_at IS NULL AND NEW.deleted_at IS NOT NULL AND NOT EXISTS (
     SELECT 1 FROM local_message_state WHERE message_id = NEW.id AND is_read = 1)
   BEGIN
     UPDATE unread_counts SET unread = unread - 1
     WHERE conversation_id = NEW.conversation_id AND sender_id = NEW.sender_id;
   END`,
  `CREATE TRIGGER IF NOT EXISTS unread_message_removed AFTER DELETE ON messages
   WHEN OLD.deleted_at IS NULL AND NOT EXISTS (
     SELECT 1 FROM local_message_state WHERE message_id = OLD.id AND is_read = 1)
   BEGIN
     UPDATE unread_counts SET unread = unread - 1
     WHERE conversation_id = OLD.conversation_id AND sender_id = OLD.sender_id;
   END`,
  ...(
    [
      ['added', 'INSERT', 'NEW.is_read = 1', 'NEW', -1],
      ['read', 'UPDATE', 'NEW.is_read > OLD.is_read', 'NEW', -1],
      ['unread', 'UPDATE', 'NEW.is_read < OLD.is_read', 'NEW', 1],
      ['removed', 'DELETE', 'OLD.is_read = 1', 'OLD', 1],
    ] as const
  ).map(
    ([name, change, condition, row, difference]) =>
      `CREATE TRIGGER IF NOT EXISTS unread_state_${name}
       AFTER ${change} ON local_message_state WHEN ${condition}
       BEGIN
         UPDATE unread_counts SET unread = unread + ${difference}
         WHERE (conversation_id, sender_id) = (
           SELECT conversation_id, sender_id FROM messages
           WHERE id = ${row}.message_id AND deleted_at IS NULL);
       END`,
  ),
  // What cards showed last, to be read without a network. Items of another shape
  // need a table of another name.
  `CREATE TABLE IF NOT EXISTS shown_items (
     client_message_id TEXT PRIMARY KEY NOT NULL,
     item_id TEXT NOT NULL, item TEXT NOT NULL
   )`,
  ...(
    [
      ['removed', 'DELETE', 'true'],
      ['emptied', 'UPDATE OF deleted_at', 'NEW.deleted_at IS NOT NULL'],
    ] as const
  ).map(
    ([name, change, condition]) =>
      `CREATE TRIGGER IF NOT EXISTS item_of_${name}_message
       AFTER ${change} ON messages WHEN ${condition}
       BEGIN
         DELETE FROM shown_items WHERE client_message_id = OLD.client_message_id;
       END`,
  ),
];
