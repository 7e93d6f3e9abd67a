import { setTimeout as sleep } from 'node:timers/promises';

import { test, vi } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';
import { middleOf, within } from '../../../test/measure';
import { remoteMessage } from '../../services/backendRows';

const MESSAGES = 100_000;
const CHATS = 200;
const RUNS = 15;
/** No phone's network answers sooner. */
const ROUND_TRIP_MS = 30;

const { amal, omar, chat } = await twoInChat({
  with: () => import('../../crypto/MessageCryptoService'),
});

/** A message that came while the application was closed; gives its id. */
async function writeToClosed(text: string): Promise<string> {
  omar.end();
  const id = await amal.send(chat, text);
  await omar.wake();
  const { fetch: ask = fetch } = phone;
  phone.fetch = async (...request) => {
    await sleep(ROUND_TRIP_MS);
    return ask(...request);
  };
  return id;
}

async function timeOf(job: () => Promise<unknown>): Promise<number> {
  const since = performance.now();
  await job();
  return performance.now() - since;
}

/** All that the system starts the script for. */
const runTask = (messageId: string) =>
  omar.receivePush({
    kind: 'message',
    conversationId: chat,
    messageId,
    senderId: amal.userId,
    senderName: 'Amal',
    messageType: 'text',
  });

/** The least that shows the text. */
async function openByHand(messageId: string): Promise<void> {
  const { getDatabase, supabase, MessageCryptoService } = omar.app;
  await getDatabase();
  const { data } = await supabase
    .from('messages')
    .select('*')
    .eq('id', messageId)
    .single();
  const row = remoteMessage.read(data);
  if (!row?.ciphertext) throw new Error('There is nothing to open');
  await MessageCryptoService.decrypt(chat, row.key_epoch, row.ciphertext, {
    senderId: row.sender_id,
    clientMessageId: row.client_message_id,
  });
}

test('a push that starts the script costs little more than the text itself', async () => {
  const db = await omar.app.getDatabase();
  await db.runAsync(
    `INSERT INTO messages (id, client_message_id, conversation_id, sender_id, content, created_at)
     SELECT 'm' || value, 'c' || value, 'chat ' || (value % ?), ?, 'Text number ' || value,
       strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + value, 'unixepoch')
     FROM json_each(?)`,
    [CHATS, amal.userId, JSON.stringify([...Array(MESSAGES).keys()])],
  );
  const ratios: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const told = await writeToClosed(`Told ${run}`);
    const task = await timeOf(() => runTask(told));
    const opened = await writeToClosed(`Opened ${run}`);
    ratios.push(task / (await timeOf(() => openByHand(opened))));
  }
  vi.restoreAllMocks();
  within('task of a push / opening its text by hand', middleOf(ratios), 1.5);
});
