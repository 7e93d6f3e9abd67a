import { test } from 'vitest';

import { median, within } from '../../test/measure';
import { newPhone } from '../../test/phone';

const MIB = 1 << 20;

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

test('memory for saving and restoring a database, however large', async () => {
  const app = await newPhone('restoring').start(async () => ({
    ...(await import('./backupImage')),
    ...(await import('./client')),
    ...(await import('./dao/localAccountDao')),
    ...(await import('./dao/restoreDao')),
    ...(await import('../platform/files')),
  }));
  await app.readLocalOwner();
  await app.recordLocalOwner('amal', '2026');
  const db = await app.getDatabase();
  await db.execAsync(
    `WITH RECURSIVE n(i) AS (
       SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100000)
     INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       content, created_at)
     SELECT 'm' || i, 'c' || i, 'chat ' || (i % 1000), 'omar',
       hex(zeroblob(700)), '2026' || i FROM n;
     INSERT INTO conversations (id, kind, created_by, created_at, updated_at)
     SELECT DISTINCT conversation_id, 'direct', 'omar', '2026', '2026' FROM messages;
     WITH RECURSIVE n(i) AS (
       SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 50000)
     INSERT INTO attachments (id, message_id, conversation_id, storage_bucket,
       storage_path, mime_type, byte_size, thumbnail, local_uri, created_at)
     SELECT 'a' || i, 'm' || i, 'chat', 'chat-media', 'path', 'image/jpeg', 1,
       hex(zeroblob(1000)), 'file:///' || i, '2026' FROM n`,
  );
  const copy = `${app.files.cacheFolder}copy.db`;
  const before = process.memoryUsage().rss;
  const since = performance.now();
  await app.saveDatabaseTo(copy, 'amal');
  const saved = performance.now();
  await app.replaceDatabaseFromBackup(copy, 'amal', {
    prepare: app.settleBackup,
    async complete(backup, live) {
      await app.takeOver(backup, live);
      await app.markCopies(backup, ['a1'], '2026');
    },
  });
  const size = ((await app.files.infoAsync(copy))?.size ?? 0) / MIB;
  console.info(
    `saving ${Math.round(size)} MiB takes ${Math.round(saved - since)} ms, restoring ${Math.round(performance.now() - saved)} ms`,
  );
  // SQLite's own work gives no moment to look: the most that there ever was.
  const peak = process.resourceUsage().maxRSS * 1024 - before;
  within('memory for both', peak / MIB, 64, 'MiB');
});
