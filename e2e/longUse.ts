/*
 * Writes rows straight into a phone's SQLite database, so that a test can start after years of use
 * without sending anything. `addYearsOfUse` comes first: groups and calls look for its `person_…`
 * profiles and chat titles, and files, cards and tasks build on messages that exist. Files and
 * cards change those messages in place, so these keep their id, sender and time. `sealMessages`
 * encrypts the content it finds in chats without a key, so cards that are to stay readable have to
 * be written after it.
 */
import { randomUUID } from 'node:crypto';

import type { Database } from 'libsql';

import { sodium } from '../src/platform/sodium.web';

/**
 * `messages` is the total, with those of the long chat included; the rest is split evenly among
 * `chats`.
 */
type Use = {
  chats: number;
  messages: number;
  /** A chat that is there already, and how many of the messages are its own. */
  longChat?: { id: string; peerId: string; messages: number };
};

const WORDS =
  'the garden was quiet when we came back so I made tea and read your letter again before the others woke up and asked about bread lemons or the early train'.split(
    ' ',
  );
const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

const daysFromNow = (days: number) =>
  new Date(Date.now() + days * DAY_MS).toISOString();

/**
 * The same seed gives the same text, of 1 to 23 words. Seed 10 gives 1 + 70 % 23 = 2 words, at
 * places 130 % 31 = 6 and 135 % 31 = 11 of the 31 words: “came tea”. Steps of 5 do not return to a
 * place within 23 words, as 5 and 31 share no factor.
 */
function textOf(seed: number): string {
  const count = 1 + ((seed * 7) % 23);
  return Array.from(
    { length: count },
    (_, place) => WORDS[(seed * 13 + place * 5) % WORDS.length],
  ).join(' ');
}

/** Fills a phone's database with direct chats, all of them read. */
export function addYearsOfUse(database: Database, use: Use): void {
  const { longChat } = use;
  const { user_id: ownUserId } = database
    .prepare('SELECT user_id FROM local_account_owner')
    .get() as { user_id: string };
  const insertMessage = database.prepare(
    `INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       content, created_at, sync_status, reply_to_message_id)
     VALUES (?, ?, ?, ?, ?, ?, 'read', ?)`,
  );
  const markRead = database.prepare(
    `INSERT INTO local_message_state (message_id, is_read, created_at)
     VALUES (?, 1, ?)`,
  );
  const addReceipt = database.prepare(
    `INSERT INTO message_receipts (message_id, user_id, delivered_at, read_at)
     VALUES (?, ?, ?, ?)`,
  );
  const addReaction = database.prepare(
    `INSERT INTO message_reactions VALUES (?, ?, ?, '👍', ?)`,
  );

  // Lays `count` messages seven minutes apart, oldest first, the last of them seven minutes before
  // `end`. Of every five, the first two are the owner's and the other three the peer's. It opens
  // no transaction itself but runs inside the caller's.
  function addMessages(chat: string, peer: string, count: number, end: number) {
    // The ids are made beforehand so that an answer can name an earlier message by its place.
    const ids = Array.from({ length: count }, () => randomUUID());
    for (const [index, id] of ids.entries()) {
      const isOwn = index % 5 < 2;
      const time = new Date(end - (count - index) * 7 * MINUTE_MS);
      const at = time.toISOString();
      // The first answer is at index 10 and points to index 7, so the place looked up is never
      // below zero.
      const answers = index % 11 === 10 ? ids[index - 3] : null;
      const sender = isOwn ? ownUserId : peer;
      if (!isOwn) markRead.run(id, at);
      insertMessage.run(
        id,
        `c-${id}`,
        chat,
        sender,
        textOf(index),
        at,
        answers,
      );
      // The owner's receipt goes with the peer's messages and bears the time of sending, so
      // nothing counts as read late.
      if (!isOwn) addReceipt.run(id, ownUserId, at, at);
      if (index % 13 === 0) addReaction.run(id, peer, chat, at);
    }
  }

  // One transaction for everything: without it SQLite would commit after each insert, which is
  // slow with thousands of rows.
  database.exec('BEGIN');
  // Starting ten minutes back puts the newest message 17 minutes into the past, so what a test
  // sends itself comes after it.
  const now = Date.now() - 10 * MINUTE_MS;
  const others = use.messages - (longChat?.messages ?? 0);
  // With 10,000 messages, 4,000 of them in the long chat, 50 chats get 6,000 / 50 = 120 each. A
  // remainder is dropped: 100 messages in 3 chats make 99. `chats` must not be zero if messages
  // are to be spread.
  const perChat = Math.floor(others / use.chats);
  for (let number = 0; number < use.chats; number += 1) {
    const [chat, peer] = [randomUUID(), randomUUID()];
    // Each chat ends 37 minutes before the one made ahead of it, so Person 0 has the newest and
    // the order of the list is fixed.
    const end = now - number * 37 * MINUTE_MS;
    const at = new Date(end).toISOString();
    const name = `Person ${number}`;
    database
      .prepare(
        `INSERT INTO profiles (id, username, display_name, created_at, updated_at)
         VALUES (?, ?, ?, ?, ?)`,
      )
      .run(peer, `person_${number}`, name, at, at);
    database
      .prepare(
        `INSERT INTO conversations (id, kind, title, created_by, created_at,
           updated_at, peer_user_id) VALUES (?, 'direct', ?, ?, ?, ?, ?)`,
      )
      .run(chat, name, ownUserId, at, at, peer);
    addMessages(chat, peer, perChat, end);
  }
  // Only messages are added here; the conversation and its peer have to be in the database
  // already.
  if (longChat)
    addMessages(longChat.id, longChat.peerId, longChat.messages, now);
  database.exec('COMMIT');
}

/** Makes groups of chats with one person; whoever is in them writes there. */
export function gatherGroups(
  database: Database,
  titles: string[],
  members: number,
): void {
  // The owner is the remaining member, hence one less. The same people join each of the groups.
  // `members` has to be at least 2, because the senders below are picked by a remainder of this
  // list's length.
  const people = database
    .prepare(
      `SELECT id FROM profiles WHERE username LIKE 'person_%' LIMIT ${members - 1}`,
    )
    .all() as { id: string }[];
  const list = JSON.stringify(people.map(({ id }) => id));
  for (const title of titles) {
    // The titles are those of existing chats, such as “Person 3”. The chat is turned into a group
    // and keeps its messages.
    const { id, owner } = database
      .prepare(
        'SELECT id, created_by AS owner FROM conversations WHERE title = ?',
      )
      .get(title) as { id: string; owner: string };
    database
      .prepare(
        `INSERT OR REPLACE INTO conversation_members
           (conversation_id, user_id, role, joined_at)
         SELECT ?1, ?2, 'owner', '2026-01-01' UNION ALL
         SELECT ?1, value, 'member', '2026-01-02' FROM json_each(?3)`,
      )
      .run(id, owner, list);
    // Spreads the peer's messages over the members by row: with 4 people, row 5 goes to place 35 %
    // 4 = 3, the last. The owner's messages are left alone, so they still stand as the owner's
    // own.
    database
      .prepare(
        `UPDATE messages SET sender_id = json_extract(?3,
           '$[' || (rowid * 7 % json_array_length(?3)) || ']')
         WHERE conversation_id = ?1 AND sender_id <> ?2`,
      )
      .run(id, owner, list);
    database
      .prepare(
        "UPDATE conversations SET kind = 'group', peer_user_id = NULL WHERE id = ?",
      )
      .run(id);
  }
}

export type StoredFile = {
  type: 'image' | 'voice';
  /** In the phone's media folder. */
  name: string;
  mimeType: string;
  width?: number;
  height?: number;
  thumbnail?: string;
  durationMs?: number;
  waveform?: number[];
};

/** Puts files in place of the newest messages of a chat. */
export function sendFiles(
  database: Database,
  conversationId: string,
  files: StoredFile[],
): void {
  // Newest first, so the first file takes the place of the newest message. If the chat has fewer
  // messages than there are files, the files left over are not used.
  const messages = database
    .prepare(
      `SELECT id, created_at FROM messages WHERE conversation_id = ?
       ORDER BY created_at DESC LIMIT ?`,
    )
    .all(conversationId, files.length) as { id: string; created_at: string }[];
  // The text and the link to an answered message go, since the row now stands for a file.
  const change = database.prepare(
    `UPDATE messages SET message_type = ?, content = NULL,
       reply_to_message_id = NULL WHERE id = ?`,
  );
  const attach = database.prepare(
    `INSERT INTO attachments (id, message_id, conversation_id, storage_bucket,
       storage_path, mime_type, byte_size, width, height, thumbnail,
       duration_ms, waveform, encryption_version, key_epoch, cipher_nonce,
       local_uri, copy_acked, created_at)
     VALUES (?, ?, ?, 'chat-media', ?, ?, 300000, ?, ?, ?, ?, ?, 1, 1, 'nonce',
       ?, 1, ?)`,
  );
  for (const [place, { id, created_at: at }] of messages.entries()) {
    const file = files[place];
    if (!file) return;
    const { type, name, mimeType, durationMs, waveform } = file;
    const { width, height, thumbnail } = file;
    change.run(type, id);
    // The values follow the order of the question marks above. The file itself is not written
    // here: it has to lie under `name` in the folder that `mediaFolder` opens, to which the local
    // address points.
    attach.run(
      ...[randomUUID(), id, conversationId, `somebody/${name}`, mimeType],
      ...[width ?? null, height ?? null, thumbnail ?? null],
      ...[durationMs ?? null, waveform ? JSON.stringify(waveform) : null],
      ...[`opfs:///documents/wendral-media/${name}`, at],
    );
  }
}

/**
 * For each kind of card, `content` goes into the message and `shown` into the state kept beside
 * it. `idName` is the key under which the content carries the card's id, which differs from kind
 * to kind.
 */
const CARDS = [
  {
    type: 'poll',
    idName: 'pollId',
    content: { question: 'Where should we meet?' },
    shown: {
      allowsMultiple: false,
      totalVotes: 3,
      options: ['At the library', 'By the sea', 'At home'].map((label) => ({
        id: label,
        label,
        votes: 1,
        selectedByMe: false,
      })),
    },
  },
  {
    type: 'event',
    idName: 'eventId',
    content: { title: 'Dinner', startsAt: '2030-05-03T18:00:00.000Z' },
    shown: {
      startsAt: '2030-05-03T18:00:00.000Z',
      myResponse: 'going',
      responses: { going: 3, maybe: 1, declined: 0 },
    },
  },
  {
    type: 'checklist',
    idName: 'checklistId',
    content: { title: 'Groceries' },
    shown: {
      title: 'Groceries',
      items: ['Milk', 'Bread', 'Lentils', 'Rice', 'Onions'].map((label) => ({
        id: label,
        label,
        done: label === 'Milk',
        doneBy: null,
      })),
    },
  },
  {
    type: 'game',
    idName: 'gameId',
    content: {},
    shown: { board: [...'XO..X....'], nextTurn: 'O', winner: null },
  },
  {
    type: 'location',
    idName: 'id',
    content: { lat: 33.9, lng: 35.49, label: 'The harbour' },
    shown: {},
  },
];

/** Puts cards in place of the newest messages of a chat that was opened before. */
export function sendCards(
  database: Database,
  conversationId: string,
  count: number,
): void {
  const messages = database
    .prepare(
      `SELECT id, client_message_id AS clientId FROM messages
       WHERE conversation_id = ? ORDER BY created_at DESC LIMIT ?`,
    )
    .all(conversationId, count) as { id: string; clientId: string }[];
  // The content is plain JSON, so the version is set to 0 even where the message was sealed
  // before.
  const change = database.prepare(
    `UPDATE messages SET message_type = ?, content = ?, encryption_version = 0,
       reply_to_message_id = NULL WHERE id = ?`,
  );
  const keep = database.prepare('INSERT INTO shown_items VALUES (?, ?, ?)');
  for (const [place, { id, clientId }] of messages.entries()) {
    // The kinds take turns: with five of them, the sixth message is a poll again.
    const card = CARDS[place % CARDS.length];
    if (!card) return;
    const content = { ...card.content, [card.idName]: id };
    change.run(card.type, JSON.stringify(content), id);
    // The message's own id serves as the card's id, here and in the content, so both must be built
    // from the same `id`.
    keep.run(
      clientId,
      `${card.type} ${id}`,
      JSON.stringify({ id, ...card.shown }),
    );
  }
}

/** Makes tasks of the chat's newest messages, for whoever wrote them. */
export function giveTasks(
  database: Database,
  conversationId: string,
  count: number,
): void {
  // Each task takes over the id, the sender and the time of its message. Whether it is done
  // depends on the row number being odd, so that neighbours differ.
  database
    .prepare(
      `INSERT INTO todos (id, owner_id, title, done, created_at, updated_at,
         dirty, conversation_id, message_id)
       SELECT id, sender_id, 'Bring chairs', rowid % 2, created_at, created_at,
         0, conversation_id, id
       FROM messages WHERE conversation_id = ? ORDER BY created_at DESC LIMIT ?`,
    )
    .run(conversationId, count);
}

/** Writes down tasks of one's own, some of which are overdue. */
export function addTasks(
  database: Database,
  { open, done }: { open: number; done: number },
): void {
  // Selecting from the owner's table fills in the owner as both giver and receiver, without a
  // lookup beforehand.
  const add = database.prepare(
    `INSERT INTO todos (id, owner_id, assignee_id, title, done, due_at,
       created_at, updated_at, completed_at, dirty)
     SELECT ?, user_id, user_id, ?, ?, ?, ?, ?, ?, 0 FROM local_account_owner`,
  );
  database.exec('BEGIN');
  for (let count = 0; count < open + done; count += 1) {
    // The open tasks come first: with 3 open and 2 done, counts 0 to 2 are open and 3 and 4 are
    // done.
    const isDone = count >= open;
    const title = `Task ${count} ${'with some more words '.repeat(count % 6)}`;
    // Every third task has no due date. The others run from two days ago to 35 days ahead: count 1
    // gives -2 days, count 4 gives 1, and count 41 starts over at -2.
    const due = count % 3 === 0 ? null : daysFromNow((count % 40) - 3);
    // Twenty tasks to a day, going back: count 20 was written a day ago. A done task is completed
    // at the moment it was written.
    const at = daysFromNow(-count / 20);
    add.run(
      ...[randomUUID(), title, isDone ? 1 : 0, due],
      ...[at, at, isDone ? at : null],
    );
  }
  database.exec('COMMIT');
}

/** Notes calls with the people of `addYearsOfUse`. */
export function addCalls(database: Database, count: number): void {
  // One row for each number from 0 to `count` - 1, eight hours apart going back. Call 24 is an
  // incoming video call, missed, 192 hours ago, with Person 24. The peers repeat after 50, so a
  // database with fewer chats leaves some calls without a peer. Missed calls are incoming ones, as
  // a multiple of 8 is even.
  database
    .prepare(
      `INSERT INTO call_history (id, peer_user_id, peer_name, call_type,
         direction, status, started_at, duration_seconds)
       SELECT 'call ' || value, (SELECT id FROM profiles
           WHERE username = 'person_' || (value % 50)), '',
         iif(value % 3 = 0, 'video', 'audio'),
         iif(value % 2 = 0, 'incoming', 'outgoing'),
         iif(value % 8 = 0, 'missed', 'completed'),
         strftime('%Y-%m-%dT%H:%M:%fZ', 'now', (-8 * value) || ' hours'),
         40 * value
       FROM json_each(?)`,
    )
    .run(JSON.stringify([...Array(count).keys()]));
}

/** Moves a long chat of another application into this one. */
export function giveHistory(
  database: Database,
  conversationId: string,
  count: number,
): void {
  // Derived from the chat, so the import and its messages share one id, and a chat has one such
  // import.
  const id = `${conversationId}moved`;
  database
    .prepare('INSERT INTO history_imports VALUES (?, ?, ?, ?)')
    .run(id, id, conversationId, '2026-01-01T00:00:00.000Z');
  // Counts in SQL from 0 to `count` - 1, so a long history needs a single statement. The first row
  // comes without a condition, so a count of 0 still gives one message. The times are 1,000
  // seconds apart, oldest first.
  database
    .prepare(
      `WITH RECURSIVE places(seq) AS (
         SELECT 0 UNION ALL SELECT seq + 1 FROM places WHERE seq + 1 < ?)
       INSERT INTO imported_messages
         (import_id, seq, conversation_id, author, sent_at, body)
       SELECT ?, seq, ?, 'Omar',
         strftime('%Y-%m-%dT%H:%M:%fZ', 1500000000 + 1000 * seq, 'unixepoch'),
         seq || ' Are you coming to the harbour tonight?'
       FROM places`,
    )
    .run(count, id, conversationId);
}

/**
 * Seals the messages of all chats that have no key yet: so are those of real
 * people. `sodium` has to be ready.
 */
export function sealMessages(database: Database): void {
  const messagesOf = database.prepare(
    'SELECT rowid, content FROM messages WHERE conversation_id = ?',
  );
  const keepKey = database.prepare(
    'INSERT INTO local_session_keys (conversation_id, key_epoch, session_key) VALUES (?, 1, ?)',
  );
  const seal = database.prepare(
    `UPDATE messages SET content = ?, encryption_version = 1, key_epoch = 1
     WHERE rowid = ?`,
  );
  database.exec('BEGIN');
  // The list is read in full before any key is written. Chats that have a key are passed over, so
  // a second call does not seal the same content twice.
  for (const { id } of database
    .prepare(
      `SELECT id FROM conversations
       WHERE id NOT IN (SELECT conversation_id FROM local_session_keys)`,
    )
    .all() as { id: string }[]) {
    const key = sodium.randomBytes(32);
    keepKey.run(id, sodium.toBase64(key));
    for (const { rowid, content } of messagesOf.all(id) as {
      rowid: number;
      content: string;
    }[]) {
      // The key is shared by the whole chat, so each message needs a nonce of its own: using one
      // twice under the same key would break the encryption.
      const nonce = sodium.randomBytes(24);
      seal.run(sodium.aeadEncryptText(content, '', nonce, key), rowid);
    }
  }
  // This covers the chats passed over above, too. An epoch of 0 becomes 1, while a chat already at
  // 3 stays at 3. The commit stands in the same call, after the update.
  database.exec(`UPDATE conversations SET encryption_version = 1,
    current_epoch = MAX(current_epoch, 1); COMMIT`);
}
