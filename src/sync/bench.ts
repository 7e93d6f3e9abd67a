import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';

import type { Session } from '@supabase/supabase-js';
import { expect, test, vi } from 'vitest';

import { twoInChat } from '../../test/chatPhone';
import type { Attachment, Message } from '../database/records';
import {
  median,
  middleOf,
  peakMiB,
  speedBeside,
  within,
} from '../../test/measure';
import { newPhone } from '../../test/phone';

const FRAME_MS = 16;
const CHATS = 1_000;
const ME = randomUUID();

const load = async () => ({
  ...(await import('../crypto/chatKeyStore')),
  ...(await import('../crypto/MessageCryptoService')),
  ...(await import('../database/client')),
  ...(await import('../database/dao/conversationsDao')),
  ...(await import('../database/dao/profilesDao')),
  ...(await import('../database/dao/receiptsDao')),
  ...(await import('../platform/sodium')),
  ...(await import('../services/authStore')),
  ...(await import('../media/historyBundle')),
  ...(await import('./chatPage')),
  ...(await import('./conversationStore')),
  ...(await import('./importedMessages')),
  ...(await import('./messageStore')),
  ...(await import('./receivedMessages')),
  ...(await import('../features/chat/search/searchMessages')),
});

const serverTime = (second: number) =>
  new Date(Date.parse('2026-01-01') + second * 1_000)
    .toISOString()
    .replace('Z', '001+00:00');

/** A phone on which every chat has its key and its person. */
async function newStore(name: string) {
  const phone = newPhone(name, { backendUrl: 'http://127.0.0.1:9' });
  const app = await phone.start(load);
  await app.sodium.ready;
  app.useAuthStore.setState({ session: { user: { id: ME } } as Session });
  const chats = Array.from({ length: CHATS }, () => ({
    id: randomUUID(),
    peer: randomUUID(),
  }));
  await app.upsertLocalConversations(
    chats.map(({ id }, index) => ({
      id,
      kind: 'direct',
      title: null,
      avatar_url: null,
      description: null,
      created_by: ME,
      admins_only_send: false,
      disappearing_seconds: null,
      slow_mode_seconds: 0,
      encryption_version: 1,
      current_epoch: 1,
      created_at: serverTime(0),
      updated_at: serverTime(index),
    })),
  );
  await app.upsertProfilesLocal(
    chats.map(({ peer }, index) => ({
      id: peer,
      username: `person.${index}`,
      display_name: `Person ${index}`,
      avatar_url: null,
    })),
  );
  for (const { id, peer } of chats) {
    const key = app.sodium.randomBytes(32);
    await app.saveLocalKeys([{ conversationId: id, epoch: 1, key }]);
    await app.rememberDirectPeer(id, peer);
  }

  let written = 0;
  /** The next sealed messages as the server sends them, around all these chats. */
  async function newRows(count: number, among = chats) {
    const rows = [];
    for (let index = 0; index < count; index += 1) {
      const { id: conversation_id, peer } = among[index % among.length]!;
      const sender_id = index % 3 === 0 ? ME : peer;
      const client_message_id = randomUUID();
      written += 1;
      rows.push({
        id: randomUUID(),
        client_message_id,
        conversation_id,
        sender_id,
        message_type: 'text',
        content: null,
        ciphertext: await app.MessageCryptoService.encrypt(
          conversation_id,
          1,
          `${written} Are you coming to the harbour tonight?`,
          { senderId: sender_id, clientMessageId: client_message_id },
        ),
        encryption_version: 1,
        key_epoch: 1,
        reply_to_message_id: null,
        edited_at: null,
        deleted_at: null,
        expires_at: null,
        created_at: serverTime(written),
      });
    }
    return rows;
  }
  async function receive(count: number, among = chats) {
    for (let done = 0; done < count; done += 1_000) {
      const rows = await newRows(Math.min(1_000, count - done), among);
      await app.storeReceivedMessages(rows, { userId: ME });
    }
  }
  return { app, chats, newRows, receive };
}
type Store = Awaited<ReturnType<typeof newStore>>;

/** How much longer a job takes in the large store than in the small one. */
const timesAsLong = async (large: () => unknown, small: () => unknown) =>
  1 / (await speedBeside(31, small, large));

test('storing what comes in', async () => {
  const { app, chats, newRows } = await newStore('incoming');
  const some = chats.slice(0, 50);
  const db = await app.getDatabase();
  let rows = await newRows(1_000, some);
  async function byHand() {
    const batch = rows;
    await db.withTransactionAsync(async (tx) => {
      for (const row of batch)
        await tx.runAsync(
          `INSERT INTO messages (id, client_message_id, conversation_id,
             sender_id, content, encryption_version, key_epoch, created_at)
           VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
          [
            row.id,
            row.client_message_id,
            row.conversation_id,
            row.sender_id,
            row.ciphertext,
            row.encryption_version,
            row.key_epoch,
            row.created_at,
          ],
        );
    });
  }
  const ratios: number[] = [];
  // They take turns, so that the machine is as busy for both.
  for (let run = 0; run < 15; run += 1) {
    rows = await newRows(1_000, some);
    const hand = await median(1, byHand);
    rows = await newRows(1_000, some);
    const cursors = some.map(({ id }) => ({
      conversationId: id,
      createdAt: rows.at(-1)?.created_at ?? '',
    }));
    const stored = await median(1, () =>
      app.storeReceivedMessages(rows, { userId: ME, cursors }),
    );
    ratios.push(stored / hand);
  }
  within(
    'storing 1,000 messages of 50 chats, beside bare inserts',
    middleOf(ratios),
    1.5,
  );
});

test('reading', async () => {
  const small = await newStore('small');
  await small.receive(1_000);
  const large = await newStore('large');
  await large.receive(100_000);
  for (const { app, chats } of [small, large])
    for (const { id } of chats.slice(0, 950))
      await app.markConversationRead(id, ME);

  const list = ({ app }: Store) => app.getConversationPreviews(ME);
  expect(await list(large)).toHaveLength(CHATS);
  const listTime = await median(31, () => list(large));
  within(
    'chat list of 1,000 chats, 100,000 messages',
    listTime,
    FRAME_MS,
    'ms',
  );
  const listRatio = await timesAsLong(
    () => list(large),
    () => list(small),
  );
  within('… beside 1,000 messages', listRatio, 1.2);

  const [long, short] = large.chats.slice(-2);
  await large.receive(9_900, [long!]);
  const page = ({ id }: { id: string }) =>
    large.app.getConversationMessages(id);
  expect(await page(long!)).toHaveLength(40);
  const pageTime = await median(31, () => page(long!));
  within('page of 40 in a chat of 10,000', pageTime, FRAME_MS, 'ms');
  const pageRatio = await timesAsLong(
    () => page(long!),
    () => page(short!),
  );
  within('… beside a chat of 100', pageRatio, 1.2);

  large.app.MessageCryptoService.clearPlaintextCache();
  async function searchAll(query: string) {
    let hits: unknown[] = [];
    for await (hits of large.app.searchAllMessages(query));
    return hits.length;
  }
  const searchTime = await median(1, async () =>
    expect(await searchAll('harbour')).toBe(60),
  );
  within('first hits of a search', searchTime, 100, 'ms');
  const nothing = await median(5, () => searchAll('no such'));
  within('search that finds nothing', nothing, 100, 'ms');
});

test('100,000 messages of a moved chat', async () => {
  const store = await newStore('moved');
  const { app } = store;
  const [moved, plain] = store.chats.slice(-2).map(({ id }) => id);
  const chats = store.chats.slice(-2);
  await store.receive(400, chats);
  const [card] = await app.getConversationMessages(moved!, { limit: 1 });
  const text = [
    ...app.encodeHistoryBundle({
      id: randomUUID(),
      source: 'whatsapp',
      title: 'Omar',
      authors: ['Omar', 'Amal'],
      me: 1,
      importedBy: ME,
      importedAt: '',
      messages: Array.from({ length: 100_000 }, (_, place) => ({
        author: place % 2,
        at: Date.parse('2015-01-01') + place * 60_000,
        text: `${place} Are you coming to the harbour tonight?`,
      })),
    }),
  ].join('');
  const db = await app.getDatabase();
  let longestWait = 0;
  const since = performance.now();
  const memory = await peakMiB(async () => {
    let isDone = false;
    const taking = (async () => {
      const bundle = await app.decodeHistoryBundle(text);
      const file = { id: randomUUID() } as Attachment;
      const count =
        bundle && (await app.saveHistoryBundle(card!, file, bundle, () => ME));
      expect(count).toBe(100_000);
    })().finally(() => (isDone = true));
    while (!isDone) {
      const write = await median(1, () =>
        db.runAsync("INSERT OR REPLACE INTO sync_state VALUES ('a', 'b')"),
      );
      longestWait = Math.max(longestWait, write);
      await new Promise((resolve) => setTimeout(resolve, 1));
    }
    await taking;
  });
  within('taken in', performance.now() - since, 3_000, 'ms');
  within('… memory', memory, 100, 'MiB');
  within('… the longest that another write waits', longestWait, 250, 'ms');

  const open = (id?: string) => app.readNewestPage(id!);
  const opening = await speedBeside(
    61,
    () => open(moved),
    () => open(plain),
  );
  within('a chat opens, beside one without', opening, 1.2);
  const pageBack = async (id: string, before: Message) =>
    app.completePage(await app.getConversationMessages(id, { before }));
  const [last] = (await open(plain)).messages.slice(-1);
  const [lastOwn] = (await app.getConversationMessages(moved!, { limit: 200 }))
    // The next page is all of the old chat.
    .slice(-1);
  const back = await speedBeside(
    61,
    () => pageBack(moved!, lastOwn!),
    () => pageBack(plain!, last!),
  );
  // 0.3 ms more: each line is read with whoever brought it.
  within('… and pages back', back, 1.6);
});

test('a short break', async () => {
  const { amal, omar, chat } = await twoInChat({
    with: () => import('./liveEvents'),
  });
  omar.app.watchChat(chat);
  await amal.send(chat, 'Hello');
  // By then the start has asked for all that it needs.
  await sleep(25_000);
  omar.setOnline(false);
  await amal.send(chat, 'Are you there?');
  let requests = 0;
  omar.setFate(() => {
    requests += 1;
    return 'arrives';
  });
  omar.setOnline(true);
  await sleep(15_000);
  vi.restoreAllMocks();
  expect(await omar.texts(chat)).toHaveLength(2);
  within('requests after a break', requests, 18, '');
});
