import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { twoInChat } from '../../test/chatPhone';
import { done } from '../../test/people';

const TIMES = 99;

test('what somebody does again and again is written in a few goes, and the last word counts', async () => {
  const { amal, omar, chat } = await twoInChat({
    with: () => [
      import('../database/dao/conversationsDao'),
      import('../database/dao/reactionsDao'),
      import('../platform/sqliteQueue'),
    ],
  });
  const { supabase } = amal.app;
  const message = await amal.send(chat, 'hi');
  await expect.poll(() => omar.texts(chat)).toEqual(['hi']);

  const messages = await done(
    supabase
      .from('messages')
      .insert(
        Array.from({ length: TIMES }, () => ({
          client_message_id: crypto.randomUUID(),
          conversation_id: chat,
          sender_id: amal.userId,
          // Of this kind nothing is fetched by itself.
          message_type: 'text',
          ciphertext: 'sealed',
          encryption_version: 1,
          key_epoch: 1,
        })),
      )
      .select('id'),
  );
  const attach = () =>
    done(
      supabase.from('attachments').insert(
        messages.map(({ id }) => ({
          message_id: id,
          conversation_id: chat,
          storage_bucket: 'chat-media',
          storage_path: `${amal.userId}/${chat}/${id}.jpg`,
          mime_type: 'image/jpeg',
          byte_size: 1,
        })),
      ),
    );
  const react = () =>
    done(
      supabase.rpc('toggle_message_reaction', {
        target_message: message,
        target_emoji: '👍',
      }),
    );
  const vanishAfter = (seconds: number) =>
    done(
      supabase.rpc('set_disappearing_messages', {
        target_conversation: chat,
        seconds,
      }),
    );
  const db = await omar.app.getDatabase();
  // In browsers each write takes as long as many events.
  await db.withTransactionAsync(async () => {
    await attach();
    await Promise.all(
      messages.flatMap((_, time) => [
        react(),
        vanishAfter(time % 2 === 0 ? 0 : 86_400),
      ]),
    );
    await vanishAfter(3_600);
    await sleep(500);
  });
  const before = omar.app.writesSoFar();
  const { data: reactions } = await supabase
    .from('message_reactions')
    .select('messageId:message_id, userId:user_id, emoji');

  const state = async () => ({
    files: (await db.getAllAsync('SELECT id FROM attachments')).length,
    vanishAfter: (await omar.app.getLocalConversation(chat))
      ?.disappearingSeconds,
    reactions:
      (await omar.app.getReactionsForMessages([message])).get(message) ?? [],
  });
  await expect
    .poll(state, { timeout: 10_000 })
    .toEqual({ files: TIMES, vanishAfter: 3_600, reactions });
  expect(omar.app.writesSoFar() - before).toBeLessThan(TIMES);
});
