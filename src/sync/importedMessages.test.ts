import { beforeEach, expect, test } from 'vitest';

import { newPhone } from '../../test/phone';
import type { Message } from '../database/records';
import type { HistoryBundle, HistoryEntry } from '../media/historyBundle';
import type { RemoteMessage } from '../services/backendRows';

const phone = newPhone('amal', { backendUrl: 'http://127.0.0.1:9' });
const app = await phone.start(async () => ({
  ...(await import('../database/client')),
  ...(await import('../database/dao/attachmentsDao')),
  ...(await import('../database/dao/cacheDao')),
  ...(await import('../database/dao/importedMessagesDao')),
  ...(await import('../database/dao/messageChangesDao')),
  ...(await import('../database/dao/messageRemovalDao')),
  ...(await import('../database/dao/outboxDao')),
  ...(await import('../database/dao/remoteMessagesDao')),
  ...(await import('../database/dao/securityNoticesDao')),
  ...(await import('../media/historyBundle')),
  ...(await import('../media/outgoingFile')),
  ...(await import('../services/serverClock')),
  ...(await import('./importedMessages')),
  ...(await import('./messageStore')),
  ...(await import('./outgoingMessages')),
}));

const CHAT = '11111111-1111-4111-8111-111111111111';
/** Server times of one morning, by the second. */
const at = (second: number) =>
  `2026-03-10T09:00:${String(second).padStart(2, '0')}.000001+00:00`;
const ms = (second: number) => Date.parse(at(second));

const row = (name: string, changes: Partial<RemoteMessage> = {}) => ({
  id: `server-${name}`,
  client_message_id: `client-${name}`,
  conversation_id: CHAT,
  sender_id: 'omar',
  message_type: 'text',
  content: name,
  ciphertext: null,
  encryption_version: 0,
  key_epoch: 0,
  reply_to_message_id: null,
  edited_at: null,
  deleted_at: null,
  expires_at: null,
  created_at: at(30),
  ...changes,
});
const receive = (...rows: RemoteMessage[]) =>
  app.storeRemoteMessages(rows, { userId: 'amal' });

/** A message with the file of a moved chat. */
async function newCard(name: string, second = 30) {
  const card = row(name, { message_type: 'document', created_at: at(second) });
  await receive(card);
  await (
    await app.getDatabase()
  ).runAsync(
    `INSERT INTO attachments (id, message_id, conversation_id, storage_bucket,
       storage_path, mime_type, byte_size, file_name, created_at)
     VALUES (?, ?, ?, 'documents', 'path', 'application/json', 1, ?, '2026')`,
    [`file-${name}`, card.id, CHAT, app.historyFileName(name)],
  );
  return card;
}

const bundleOf = (messages: HistoryEntry[]): HistoryBundle => ({
  id: 'anybody could copy it',
  source: 'whatsapp',
  title: 'Old',
  authors: ['Omar', 'Amal'],
  me: 0,
  importedBy: 'omar',
  importedAt: '',
  messages,
});
const entry = (text: string, time: number): HistoryEntry => ({
  author: 0,
  at: time,
  text,
});

async function takeIn(messages: HistoryEntry[]): Promise<number> {
  const [file] = await app.readWaitingHistories(CHAT);
  if (!file) return 0;
  const card = (await app.getMessagesByIds([file.messageId])).get(
    file.messageId,
  );
  if (!card) return 0;
  return app.saveHistoryBundle(card, file, bundleOf(messages), (author) =>
    author === 0 ? 'omar' : null,
  );
}

async function readAll(limit = 40): Promise<Message[]> {
  const all: Message[] = [];
  for (;;) {
    const page = await app.getConversationMessages(CHAT, {
      limit,
      before: all.at(-1),
    });
    all.push(...page);
    if (page.length < limit) return all;
  }
}
const texts = async () => (await readAll()).map(({ content }) => content);
const storedRows = async () => {
  await app.removeLeftHistories();
  return countRows();
};
const countRows = async () => {
  const db = await app.getDatabase();
  return (await db.getAllAsync('SELECT 1 FROM imported_messages')).length;
};

beforeEach(async () => {
  const db = await app.getDatabase();
  for (const table of [
    'messages',
    'attachments',
    'outbox',
    'media_upload_queue',
    'sync_state',
    'cleared_messages',
    'security_notices',
    'imported_messages',
    'history_imports',
  ])
    await db.runAsync(`DELETE FROM ${table}`);
});

test('pages and the way back down lead through all that a chat holds, once each', async () => {
  await newCard('one', 40);
  expect(
    await takeIn([10, 11, 12, 12, 13].map((s) => entry(`old ${s}`, ms(s)))),
  ).toBe(5);
  await newCard('two', 41);
  await takeIn([10, 11, 12, 35].map((s) => entry(`other ${s}`, ms(s))));
  await receive(
    ...['a', 'b', 'c'].map((name) =>
      row(name, { created_at: new Date(ms(12)).toISOString() }),
    ),
  );
  const db = await app.getDatabase();
  await db.runAsync(
    "INSERT INTO security_notices VALUES ('notice', ?, 'omar', 'new_device', ?)",
    [CHAT, new Date(ms(11)).toISOString()],
  );
  const all = await readAll();
  expect(all).toHaveLength(15);
  for (const limit of [1, 2, 4]) expect(await readAll(limit)).toEqual(all);

  const upwards = [all.at(-1)];
  for (let next = upwards[0]; next;) {
    next = (await app.getLaterMessage(next, 1)) ?? undefined;
    if (next) upwards.push(next);
  }
  // Notices are no steps.
  expect(upwards.reverse()).toEqual(
    all.filter(({ messageType }) => messageType !== 'system'),
  );
  expect(await app.getLaterMessage(all.at(-1)!, 4)).toEqual(upwards.at(-5));
});

test('a wrong clock puts nothing below the card, and costs no message', async () => {
  await newCard('card');
  await receive(row('answer', { created_at: at(31) }));
  await takeIn([
    entry('first', ms(1)),
    entry('year 3000', Date.parse('3000-01-01')),
    entry('second', ms(2)),
    entry('year 2999', Date.parse('2999-01-01')),
  ]);
  expect(await texts()).toEqual([
    'answer',
    'card',
    'year 2999',
    'year 3000',
    'second',
    'first',
  ]);
  expect((await readAll())[3]).toMatchObject({
    createdAt: new Date(ms(30) - 2).toISOString(),
    senderId: 'omar',
    imported: { source: 'whatsapp', author: 'Omar' },
  });
});

test('a card that waits to be sent is dated by the server’s clock', async () => {
  // The phone's is a year slow.
  const createdAt = '2025-03-10T09:00:00.000Z';
  const written = app.newMessage({
    conversationId: CHAT,
    senderId: 'amal',
    content: null,
    messageType: 'document',
    createdAt,
  });
  const file = app.documentFile({
    uri: 'file:///history',
    name: app.historyFileName('a'),
    mimeType: 'application/json',
    byteSize: 1,
  });
  await app.storeWritten(written, { file });
  const messages = [entry('last week', Date.now() + 86_400_000)];
  // Nobody can tell yet when that was.
  expect(await takeIn(messages)).toBe(0);
  expect(await app.readWaitingHistories(CHAT)).toHaveLength(1);
  const now = Date.now();
  app.noteServerTime(new Date(now + 365 * 86_400_000).toISOString(), now, now);
  // The card may stand before this moment, and these before the card.
  expect(await takeIn([entry('year 3000', Date.parse('3000-01-01'))])).toBe(0);
  expect(await takeIn(messages)).toBe(1);
  expect((await readAll()).at(-1)?.createdAt).toBe(
    new Date(messages[0]!.at).toISOString(),
  );
  // Withdrawn before it left: nobody else gets it, and it goes here, too.
  await app.deleteMessageLocally(written.id);
  expect(await storedRows()).toBe(0);
});

test('a history comes whole and once, wherever the application ended', async () => {
  await newCard('card');
  const messages = Array.from({ length: 5_000 }, (_, place) =>
    entry(`${place}`, place),
  );
  await Promise.all([takeIn(messages), takeIn(messages)]);
  const db = await app.getDatabase();
  await db.execAsync(
    'DELETE FROM history_imports; DELETE FROM imported_messages WHERE seq >= 2000',
  );
  expect(await texts()).toEqual(['card']);
  expect(await takeIn(messages)).toBe(5_000);
  expect(await storedRows()).toBe(5_000);
  expect((await texts()).slice(0, 2)).toEqual(['card', '4999']);
  expect(await takeIn(messages)).toBe(0);
});

test('a history goes with its card when that is deleted for everyone', async () => {
  const messages = [entry('private', 1)];
  const deleted = (card: RemoteMessage) => ({
    ...card,
    content: null,
    deleted_at: at(50),
  });
  const ways: Record<string, (card: RemoteMessage) => Promise<unknown>> = {
    'by this phone': ({ id }) => app.markMessageDeletedForEveryone(id),
    'by another one': (card) => receive(deleted(card)),
    'while this phone was away': (card) =>
      app.applyMessageChanges([deleted(card)]),
    'after the card was cleared away': async (card) => {
      await app.clearCachedChats();
      expect(await storedRows()).toBe(1);
      await app.applyMessageChanges([deleted(card)]);
      expect(await storedRows()).toBe(0);
      await receive(deleted(card));
    },
    'with the chat': () => app.clearStoredMessages(CHAT),
  };
  for (const [name, remove] of Object.entries(ways)) {
    const card = await newCard(name);
    expect(await takeIn(messages), name).toBe(1);
    // Its sender has copied what could be copied.
    await receive({
      ...deleted(card),
      id: `copy of ${name}`,
      conversation_id: `${CHAT.slice(0, -1)}2`,
    });
    expect(await storedRows(), name).toBe(1);
    await remove(card);
    expect(await texts(), name).not.toContain('private');
    expect(await storedRows(), name).toBe(0);
    expect(await takeIn(messages), name).toBe(0);
    const db = await app.getDatabase();
    expect(await db.getAllAsync('SELECT id FROM attachments'), name).toEqual(
      [],
    );
  }
  // Nor does one that was being stored.
  const card = await newCard('late');
  const [file] = await app.readWaitingHistories(CHAT);
  const held = (await app.getMessagesByIds([card.id])).get(card.id)!;
  await receive(deleted(card));
  expect(
    await app.saveHistoryBundle(held, file!, bundleOf(messages), () => null),
  ).toBe(0);
  expect(await storedRows()).toBe(0);
});

test('a history stays when its card goes from this phone alone', async () => {
  const { id } = await newCard('card');
  await takeIn([entry('old', 1)]);
  await app.deleteMessageLocally(id);
  expect(await texts()).toEqual(['old']);
  // What was there in part would never be seen.
  const half = await newCard('half');
  await takeIn([entry('half', 2)]);
  const db = await app.getDatabase();
  await db.runAsync(
    "DELETE FROM history_imports WHERE attachment_id = 'file-half'",
  );
  await app.deleteMessageLocally(half.id);
  expect(await storedRows()).toBe(1);
});

test('what a deleted history leaves goes by and by, and nothing else with it', async () => {
  await newCard('kept', 10);
  await takeIn([entry('kept', 1)]);
  const gone = await newCard('gone', 20);
  await takeIn(
    Array.from({ length: 5_000 }, (_, place) => entry('gone', place)),
  );
  const messages = ['a', 'b', 'c'].map((text, place) => entry(text, place));
  const coming = await newCard('coming', 30);
  await takeIn(messages);
  const db = await app.getDatabase();
  await db.runAsync(
    "DELETE FROM history_imports WHERE attachment_id = 'file-coming'",
  );
  await app.markMessageDeletedForEveryone(gone.id);
  expect(await texts()).toEqual(['coming', null, 'kept', 'kept']);

  const removal = app.removeLeftHistories();
  await db.runAsync('DELETE FROM drafts');
  expect(await countRows()).toBeGreaterThan(1_000);
  await removal;
  expect(await countRows()).toBe(4);

  // Its card is cleared away, and back before all of it has gone.
  await app.clearCachedChats();
  await app.removeLeftImports(1);
  expect(await countRows()).toBe(3);
  await receive(coming);
  expect(await takeIn(messages)).toBe(3);
  expect((await texts()).sort()).toEqual(['a', 'b', 'c', 'coming', 'kept']);
});
