import { expect, test } from 'vitest';

import { twoInChat } from '../../test/chatPhone';

test('texts that wait leave when a push wakes the application, whoever it is for', async () => {
  const { amal, omar, chat } = await twoInChat();
  amal.setOnline(false);
  await amal.write(chat, 'Written on the underground');
  await amal.sendFile(chat, new Uint8Array(2_000).fill(7));
  await amal.write(chat, 'And this a station later');
  amal.end();

  amal.setOnline(true);
  await amal.wake();
  const asked: string[] = [];
  amal.setFate((url) => {
    asked.push(url);
    return 'arrives';
  });
  await amal.receivePush({ kind: 'message', recipientId: 'signed out' });
  await expect
    .poll(() => omar.texts(chat))
    .toEqual(['Written on the underground', null, 'And this a station later']);
  expect(String(asked)).not.toContain('/storage/');
});

test('what waits goes out while the application is closed, files included', async () => {
  const { amal, omar, chat } = await twoInChat();
  amal.setOnline(false);
  await amal.write(chat, 'Written on the underground');
  await amal.sendFile(chat, new Uint8Array(2_000).fill(7), {
    preparation: 'photo',
  });
  amal.end();

  amal.setOnline(true);
  const { sendInBackground } = await amal.start(
    () => import('./backgroundSend'),
  );
  await sendInBackground();
  amal.end();
  await expect
    .poll(() => omar.texts(chat))
    .toEqual(['Written on the underground', null]);
  await expect
    .poll(async () => (await omar.files(chat))[0]?.byteSize)
    .toBe(2_000);
});
