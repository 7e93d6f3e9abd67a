import { expect, test } from 'vitest';

import { newPhone } from '../../../../test/phone';
import type { MessageHit } from './searchMessages';

test('looks through the newest 4,000 texts, each once', async () => {
  const phone = newPhone('search', { backendUrl: 'http://127.0.0.1:9' });
  const app = await phone.start(async () => ({
    ...(await import('../../../database/client')),
    ...(await import('./searchMessages')),
  }));
  const db = await app.getDatabase();
  // By threes at the same moment, in different chats.
  await db.runAsync(
    `WITH RECURSIVE places(place) AS (
       SELECT 1 UNION ALL SELECT place + 1 FROM places WHERE place < 4010)
     INSERT INTO messages (id, client_message_id, conversation_id, sender_id,
       content, created_at, sync_status)
     SELECT place, printf('%04d', place), 'chat' || place % 3, 'omar',
       'Day ' || place, printf('2026-01-01T%04d', place / 3), 'read'
     FROM places`,
  );
  async function search(query: string, resultLimit?: number) {
    let hits: MessageHit[] = [];
    for await (hits of app.searchAllMessages(query, { resultLimit }));
    return hits.map(({ message }) => message.content);
  }
  const newest = Array.from(
    { length: 4_000 },
    (_, place) => `Day ${4010 - place}`,
  );
  expect(await search(' day ', 5_000)).toEqual(newest);
  expect(await search('day')).toEqual(newest.slice(0, 60));
  // The last ones stand far back.
  const some = newest.filter((text) => text.startsWith('Day 12'));
  expect(await search('day 12')).toEqual(some.slice(0, 60));
});
