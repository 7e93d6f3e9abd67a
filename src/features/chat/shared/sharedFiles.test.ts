import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';
import { historyFileName } from '../../../media/historyBundle';

const app = await newPhone('reader').start(async () => ({
  ...(await import('../../../database/client')),
  ...(await import('../../../database/dao/attachmentsDao')),
  ...(await import('../../../messages/messageSummary')),
  ...(await import('../../../sync/messageStore')),
  ...(await import('./sharedFiles')),
}));

/** What is sent as, of which type, and where people find it again. */
const SENT = [
  ['image', 'image/jpeg', 'media'],
  ['video', 'video/mp4', 'media'],
  ['document', 'image/png', 'media'],
  ['document', 'application/pdf', 'documents'],
  ['document', 'text/plain', 'documents'],
  ['document', 'audio/mpeg', 'nowhere'],
  ['voice', 'audio/mp4', 'nowhere'],
  ['sticker', 'image/webp', 'nowhere'],
  ['view_once_image', 'image/jpeg', 'nowhere'],
  ['view_once_voice', 'audio/mp4', 'nowhere'],
  ['deleted image', 'image/jpeg', 'nowhere'],
] as const;

test('each file of a chat stands where people look for it, the newest first', async () => {
  const db = await app.getDatabase();
  for (const [at, [type, mimeType]] of SENT.entries()) {
    const [messageType, deletedAt] = type.startsWith('deleted ')
      ? [type.slice(8), '2026-01-02']
      : [type, null];
    await db.runAsync(
      `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
         message_type, deleted_at, created_at)
       VALUES (?1, ?1, 'chat', 'omar', ?2, ?3, ?4)`,
      [`${at}`, messageType, deletedAt, `2026-01-01T00:00:${10 + at}Z`],
    );
    await db.runAsync(
      `INSERT INTO attachments (id, message_id, conversation_id, mime_type,
         storage_bucket, storage_path, byte_size, created_at)
       VALUES (?1, ?1, 'chat', ?2, 'chat-media', 'path', 1, '')`,
      [`${at}`, mimeType],
    );
  }
  const found = app.sortFiles(await app.listSharedFiles('chat'));
  const sentTo = (tab: string) =>
    SENT.flatMap(([, , place], at) => (place === tab ? `${at}` : [])).reverse();
  expect(found.media.map(({ id }) => id)).toEqual(sentTo('media'));
  expect(found.documents.map(({ id }) => id)).toEqual(sentTo('documents'));
});

test('a document that brings old messages is known by its file', async () => {
  const db = await app.getDatabase();
  await db.runAsync('UPDATE attachments SET file_name = ? WHERE id = ?', [
    historyFileName(crypto.randomUUID()),
    '4',
  ]);
  const documents = await app.getMessagesByIds(['3', '4']);
  expect([...documents.values()].map(app.messageSummary)).toEqual([
    '📄 Document',
    'Chat moved from WhatsApp',
  ]);
});
