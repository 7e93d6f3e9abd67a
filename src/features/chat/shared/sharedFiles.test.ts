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

type Sent = {
  id: string;
  /** Only once the server has the message it has another one there. */
  serverId?: string;
  messageType: string;
  mimeType: string;
  second: number;
  deletedAt?: string | null;
};

async function keep(chat: string, sent: Sent): Promise<void> {
  const { id, serverId = id, messageType, mimeType, deletedAt = null } = sent;
  const db = await app.getDatabase();
  await db.runAsync(
    `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       message_type, deleted_at, created_at) VALUES (?, ?, ?, 'omar', ?, ?, ?)`,
    [
      ...[serverId, id, chat, messageType, deletedAt],
      `2026-01-01T00:00:${sent.second}Z`,
    ],
  );
  await db.runAsync(
    `INSERT INTO attachments (id, message_id, conversation_id, mime_type,
       storage_bucket, storage_path, byte_size, created_at)
     VALUES (?, ?, ?, ?, 'chat-media', 'path', 1, '')`,
    [id, serverId, chat, mimeType],
  );
}

test('each file of a chat stands where people look for it, the newest first', async () => {
  for (const [at, [type, mimeType]] of SENT.entries()) {
    const [messageType, deletedAt] = type.startsWith('deleted ')
      ? [type.slice(8), '2026-01-02']
      : [type, null];
    const second = 10 + at;
    await keep('chat', {
      id: `${at}`,
      messageType,
      mimeType,
      second,
      deletedAt,
    });
  }
  const found = app.sortFiles(await app.listSharedFiles('chat'));
  const sentTo = (tab: string) =>
    SENT.flatMap(([, , place], at) => (place === tab ? `${at}` : [])).reverse();
  expect(found.media.map(({ id }) => id)).toEqual(sentTo('media'));
  expect(found.documents.map(({ id }) => id)).toEqual(sentTo('documents'));
});

test('a photo that waits to be sent stays behind those that were sent after it', async () => {
  const photo = { messageType: 'image', mimeType: 'image/jpeg' };
  await keep('sending', { ...photo, id: 'waits', second: 10 });
  await keep('sending', { ...photo, id: 'sent', serverId: 's', second: 11 });
  const idsOf = (files: { id: string }[]) => files.map(({ id }) => id);
  expect(idsOf(await app.listChatMedia('sending'))).toEqual(['sent', 'waits']);
  expect(idsOf(await app.listSharedFiles('sending'))).toEqual([
    'waits',
    'sent',
  ]);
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
