import { expect, test, vi } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';

test('an answer typed into a notification goes out as typed, once, also when it was typed offline', async () => {
  const { amal, omar, chat } = await twoInChat();
  await amal.write(chat, 'When?');
  await vi.waitFor(async () =>
    expect(await omar.texts(chat)).toEqual(['When?']),
  );
  const [question] = await omar.read(chat);
  omar.end();

  await omar.wake();
  const { app } = omar;
  await app.receive({
    data: {
      kind: 'message',
      conversationId: chat,
      messageId: question!.id,
      recipientId: omar.userId,
      senderName: 'Amal',
      messageType: 'text',
    },
  });
  const tray = async () => (await app.notifications.listAsync()).length;
  const [shown] = await app.notifications.listAsync();
  const type = (text: string) => {
    const data = app.pressNotification(shown!, 'reply', text);
    return app.receive({ data });
  };
  await type(' ');
  expect(await tray()).toBe(1);

  omar.setOnline(false);
  // The system may hand it over by two ways.
  await Promise.all([
    type('After Israel, at six'),
    type('After Israel, at six'),
  ]);
  expect(await tray()).toBe(0);
  expect(await app.getUnreadIncomingCount(chat, omar.userId)).toBe(0);
  omar.end();

  omar.setOnline(true);
  await omar.reopen();
  await vi.waitFor(async () =>
    expect(await amal.texts(chat)).toEqual(['When?', 'After Israel, at six']),
  );
  const [, answer] = await amal.read(chat);
  expect(answer!.encryptionVersion).toBeGreaterThan(0);
});
