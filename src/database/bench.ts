import { test } from 'vitest';

import { median, within } from '../../test/measure';
import { newPhone } from '../../test/phone';

test('what runs for new files and at each start is quick in a long history', async () => {
  const app = await newPhone('bench').start(async () => ({
    ...(await import('./client')),
    ...(await import('./dao/attachmentsDao')),
    ...(await import('./dao/heldFilesDao')),
    ...(await import('./dao/sessionKeysDao')),
  }));
  const db = await app.getDatabase();
  // One every half hour, for years. The newest three are news to the server.
  const file = (columns: string, values: string) =>
    `WITH RECURSIVE n(i) AS (
       SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 50000)
     INSERT INTO ${columns} SELECT ${values},
       strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (i * 30) || ' minutes')
     FROM n`;
  await db.execAsync(
    file(
      `messages (id, client_message_id, conversation_id, sender_id,
         message_type, created_at)`,
      "'m' || i, 'c' || i, 'chat', 'omar', 'image'",
    ),
  );
  await db.execAsync(
    file(
      `attachments (id, message_id, conversation_id, storage_bucket, storage_path,
         mime_type, byte_size, thumbnail, local_uri, file_deleted_at, copy_acked,
         created_at)`,
      `'a' || i, 'm' || i, 'chat', 'chat-media', 'path', 'image/jpeg', 1,
         hex(zeroblob(1500)), CASE WHEN i % 2 THEN 'file:///' || i END,
         CASE WHEN i % 20 THEN '2026' END, i > 3`,
    ),
  );
  // Twice as many texts, all of this month.
  await db.execAsync(
    `WITH RECURSIVE n(i) AS (
       SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100000)
     INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       content, encryption_version, key_epoch, created_at)
     SELECT 't' || i, 'd' || i, 'chat ' || (i % 1000), 'omar',
       hex(zeroblob(100)), 1, 1,
       strftime('%Y-%m-%dT%H:%M:%fZ', 'now', '-' || (i / 3) || ' minutes') FROM n;
     INSERT INTO local_session_keys (conversation_id, key_epoch, session_key)
     SELECT DISTINCT conversation_id, 1, 'key' FROM messages`,
  );
  const since = new Date(Date.now() - 30 * 86_400_000).toISOString();
  const wanted = { userId: 'me', types: ['image' as const], since, except: [] };
  for (const [name, job] of Object.entries({
    'next file to fetch': () => app.findFileToFetch(wanted),
    'files to report': () => app.listUnreportedCopies(500),
    'files that may have come back': () => app.listFilesGone(),
    'messages without their file': () => app.listMessagesWithoutFile(),
    'keys that are missing': () => app.listMissingKeys(),
    'files that are left over': async () => {
      await app.leaveFile(db, 'file:///left');
      await app.listLeftFiles();
    },
  }))
    within(name, await median(5, job), 20, 'ms');
});
