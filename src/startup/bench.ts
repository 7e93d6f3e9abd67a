import { test, vi } from 'vitest';

import { middleOf, within } from '../../test/measure';
import { newPhone, type Phone } from '../../test/phone';
import { signIn } from '../../test/signIn';

const MESSAGES = 100_000;
const CHATS = 200;
/** As many as the first screen draws before it has read the others. */
const FIRST = 20;
const STARTS = 30;

const load = (phone: Phone) =>
  phone.start(async () => ({
    ...(await import('./boot')),
    ...(await import('./localAccount')),
    ...(await import('../database/client')),
    ...(await import('../database/dao/conversationPreviewsDao')),
    ...(await import('../services/supabase')),
    ...(await import('../sync/conversationStore')),
  }));

/** A phone on which somebody is signed in and has this many messages. */
async function phoneWith(messages: number): Promise<[Phone, string]> {
  const phone = newPhone(`${messages} messages`);
  const app = await load(phone);
  await app.boot();
  const userId = await signIn(app.supabase);
  await app.prepareLocalAccount(userId);
  const db = await app.getDatabase();
  await db.runAsync(
    `INSERT INTO conversations (id, kind, title, created_by, created_at, updated_at)
     SELECT 'chat ' || value, 'group', 'Chat ' || value, ?1, '2026', '2026'
     FROM json_each(?2)`,
    [userId, JSON.stringify([...Array(CHATS).keys()])],
  );
  await db.runAsync(
    `WITH RECURSIVE numbers (n) AS
       (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ?1)
     INSERT INTO messages (id, client_message_id, conversation_id, sender_id, content, created_at)
     SELECT 'm' || n, 'c' || n, 'chat ' || (n % ?2), 'omar', 'Text number ' || n,
       strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + n, 'unixepoch')
     FROM numbers WHERE ?1 > 0`,
    [messages, CHATS],
  );
  await app.noteFirstChats(
    Array.from({ length: FIRST }, (_, number) => `chat ${number}`),
  );
  phone.end();
  return [phone, userId];
}

async function start([phone, userId]: [Phone, string]): Promise<number> {
  const since = performance.now();
  const app = await load(phone);
  await app.boot();
  await app.getConversationPreviews(userId, 'first');
  phone.end();
  return performance.now() - since;
}

test('a long history costs the start nothing', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => undefined);
  const empty = await phoneWith(0);
  const full = await phoneWith(MESSAGES);
  const times = { empty: [] as number[], full: [] as number[] };
  // In turns, so that what else the machine does weighs on both.
  for (let count = 0; count < STARTS; count += 1) {
    times.empty.push(await start(empty));
    times.full.push(await start(full));
  }
  vi.restoreAllMocks();
  const short = middleOf(times.empty);
  const long = middleOf(times.full);
  within('start to the first chats', short, 200, 'ms');
  within(`with ${MESSAGES} messages / with none`, long / short, 1.2);
});
