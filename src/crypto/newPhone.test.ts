import { expect, test, vi } from 'vitest';

import { newChatPhone, twoInChat } from '../../test/chatPhone';

test('a new phone gets its keys, though its friend was away when it asked and it misses the answer', async () => {
  const { amal, omar, chat } = await twoInChat();
  await amal.send(chat, 'Hello');
  await vi.waitFor(async () =>
    expect(await omar.texts(chat)).toEqual(['Hello']),
  );
  omar.end();
  amal.setOnline(false);
  const { number } = omar;
  const next = await newChatPhone('next', {
    number,
    with: () => import('./deviceService'),
  });
  const keysArrive = new Promise<void>((resolve) => {
    next.app.SessionKeyService.onKeysArrived(resolve);
  });
  await expect.poll(() => next.texts(chat)).toEqual(['[Encrypted Message]']);

  next.setUnheard(/session_key/);
  amal.setOnline(true);
  const copies = async () => {
    const { data } = await next.app.supabase
      .from('conversation_session_keys')
      .select('key_epoch')
      .eq('device_id', await next.app.getCurrentDeviceId());
    return data;
  };
  await expect.poll(copies).toHaveLength(1);
  next.closeChannels(/^realtime:inbox:/);
  await keysArrive;
  expect(await next.texts(chat)).toEqual(['Hello']);
});
