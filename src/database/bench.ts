import { test } from 'vitest';

import { median, within } from '../../test/measure';
import { newPhone } from '../../test/phone';

test('what runs for each new file is quick beside fifty thousand others', async () => {
  const app = await newPhone('bench').start(async () => ({
    ...(await import('./client')),
    ...(await import('./dao/attachmentsDao')),
    ...(await import('./dao/heldFilesDao')),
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
  const since = new Date(Date.now() - 30 * 86_400_000).toISOString();
  const wanted = { userId: 'me', types: ['image' as const], since, except: [] };
  for (const [name, job] of Object.entries({
    'next file to fetch': () => app.findFileToFetch(wanted),
    'files to report': () => app.listUnreportedCopies(500),
    'files that may have come back': () => app.listFilesGone(),
    'files that are left over': async () => {
      await app.leaveFile(db, 'file:///left');
      await app.listLeftFiles();
    },
  }))
    within(name, await median(5, job), 20, 'ms');
});
