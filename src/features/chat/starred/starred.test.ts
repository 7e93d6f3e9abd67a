import { beforeAll, expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';

const load = async () => ({
  ...(await import('../../../database/client')),
  ...(await import('../../../database/dao/messageChangesDao')),
  ...(await import('../../../i18n')),
  ...(await import('../../../messages/messageSummary')),
  ...(await import('../../../platform/appState.node')),
  ...(await import('../../../services/chatLock')),
  ...(await import('./starredMessages')),
});
let app: Awaited<ReturnType<typeof load>>;

/** As somebody reads them: the chat, who wrote it and what. */
const lines = (messages: Awaited<ReturnType<typeof app.readStarred>>) =>
  messages.map(
    ({ message, conversationTitle, senderName }) =>
      `${conversationTitle}, ${senderName}: ${app.messageSummary(message)}`,
  );

const CAKE = 'Omar the baker, Omar the baker: The cake is ready';
const PHOTO = 'Boats, Layla Haddad: 📷 Photo';
const PLACE = 'Boats, Omar the baker: 📍 Location';
const SECRET = 'Bank, Bank: Your PIN is 1234';

beforeAll(async () => {
  app = await newPhone('starred', { backendUrl: '' }).start(load);
  const db = await app.getDatabase();
  await db.execAsync(`
    INSERT INTO profiles (id, username, display_name, created_at, updated_at)
      VALUES ('omar', 'omar', 'Omar', '', ''), ('bank', 'bank', 'Bank', '', ''),
        ('layla', 'layla', 'Layla Haddad', '', '');
    INSERT INTO phone_contacts
        (user_id, phone, contact_name, source, updated_at)
      VALUES ('omar', '', 'Omar the baker', 'manual', '');
    INSERT INTO conversations
        (id, kind, title, created_by, created_at, updated_at, peer_user_id)
      VALUES ('with omar', 'direct', NULL, 'me', '', '', 'omar'),
        ('with bank', 'direct', NULL, 'me', '', '', 'bank'),
        ('boats', 'group', 'Boats', 'me', '', '', NULL);`);
  const rows: [chat: string, sender: string, type: string, content?: string][] =
    [
      ['with omar', 'omar', 'text', 'The *cake* is ready'],
      ['boats', 'layla', 'image'],
      ['boats', 'layla', 'text', 'no star'],
      ['boats', 'layla', 'text', 'gone'],
      ['boats', 'omar', 'location', '{"lat":33.9,"lng":35.5,"label":"Home"}'],
      ['with bank', 'bank', 'text', 'Your PIN is 1234'],
    ];
  for (const [place, [chat, sender, type, content = null]] of rows.entries()) {
    await db.runAsync(
      `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
         message_type, content, created_at, sync_status, expires_at)
       VALUES (?1, ?1, ?2, ?3, ?4, ?5, ?6, 'sent', ?7)`,
      [
        ...[String(place), chat, sender, type, content],
        `2026-03-10T09:00:0${place}.000Z`,
        content === 'gone' ? '2026-03-10T10:00:00.000Z' : null,
      ],
    );
    if (content !== 'no star') await app.setMessageStarred(`${place}`, true);
  }
  await app.useChatLockStore.getState().setLocked('with bank', true);
});

test('a locked chat shows its stars only while it is open', async () => {
  const { markUnlocked } = app.useChatLockStore.getState();
  expect(lines(await app.readStarred())).toEqual([PLACE, PHOTO, CAKE]);
  expect(lines(await app.readStarred(1))).toEqual([PLACE]);

  markUnlocked();
  expect(lines(await app.readStarred())).toEqual([SECRET, PLACE, PHOTO, CAKE]);
  app.setAppVisibility('background');
  expect(lines(await app.readStarred())).toEqual([PLACE, PHOTO, CAKE]);
});

test.each([
  [' OMAR ', [PLACE, CAKE]],
  ['boats', [PLACE, PHOTO]],
  ['location', [PLACE]],
  ['cake is', [CAKE]],
  ['33.9', []],
  ['pin', []],
])('%j finds what is read on the cards', async (query, found) => {
  const messages = await app.readStarred();
  expect(lines(app.findStarred(messages, query))).toEqual(found);
});

test('nameless chats and people are called so in the language of the reader', async () => {
  const db = await app.getDatabase();
  await db.execAsync(`
    INSERT INTO conversations (id, kind, created_by, created_at, updated_at)
      VALUES ('new', 'group', 'ghost', '', '');
    INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
        content, created_at, sync_status, starred)
      VALUES ('new', 'new', 'new', 'ghost', 'Hi', '2026-03-11', 'sent', 1)`);
  expect(lines(await app.readStarred(1))).toEqual([
    'Group, Unknown sender: Hi',
  ]);
  await app.setLanguage('ar');
  expect(lines(await app.readStarred(1))).toEqual([
    'مجموعة, مرسل غير معروف: Hi',
  ]);
});
