import { expect, test, vi } from 'vitest';

import { newChatPhone, twoInChat } from '../../../test/chatPhone';
import { done } from '../../../test/people';
import { runJob } from '../../../test/runJob';

const { amal, omar, chat } = await twoInChat();

test('a closed phone puts a file back that the server has let go of', async () => {
  await amal.sendFile(chat, crypto.getRandomValues(new Uint8Array(5_000)));
  const { id } = await vi.waitUntil(async () => {
    const [file] = await omar.files(chat);
    return file?.localUri && file;
  });
  const isGone = async () => {
    const [row] = await done(
      amal.app.supabase
        .from('attachments')
        .select('storage_deleted_at')
        .eq('id', id),
    );
    return row?.storage_deleted_at !== null;
  };
  await vi.waitUntil(async () => {
    await runJob('expire stored media');
    return isGone();
  });
  omar.end();
  await omar.wake();
  await omar.receivePush({
    kind: 'media_request',
    attachmentIds: `none, ${id}`,
  });
  expect(await isGone()).toBe(false);
});

test('a closed phone hands over the keys that somebody lacks', async () => {
  await amal.send(chat, 'Only for us');
  amal.end();
  omar.end();
  const newPhone = await newChatPhone('a new phone', {
    number: amal.number,
  });
  await newPhone.app.catchUpAllConversations();
  expect(await newPhone.texts(chat)).not.toContain('Only for us');

  await omar.wake();
  await omar.receivePush({
    kind: 'key_request',
    conversationId: chat,
    epoch: '1',
  });
  omar.end();
  await newPhone.app.SessionKeyService.resolveLockedConversations();
  expect(await newPhone.texts(chat)).toContain('Only for us');
});
