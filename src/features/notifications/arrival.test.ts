import { expect, test, vi } from 'vitest';

import { type ChatPhone, twoInChat } from '../../../test/chatPhone';

const { amal, omar, chat } = await twoInChat();

/** A push in the form in which the system hands it over. */
const pushOf = (record: object) => {
  const body = JSON.stringify({
    kind: 'message',
    conversationId: chat,
    recipientId: omar.userId,
    senderId: amal.userId,
    senderName: 'Amal',
    messageType: 'text',
    ...record,
  });
  return { data: { data: { body, dataString: body }, notification: null } };
};

async function write(phone: ChatPhone, text: string): Promise<string> {
  const message = await phone.write(chat, text);
  return vi.waitUntil(async () => {
    const sent = (await phone.read(chat)).find(
      ({ clientMessageId }) => clientMessageId === message?.clientMessageId,
    );
    return sent?.syncStatus !== 'sending' && sent?.id;
  }) as Promise<string>;
}

async function tray() {
  const shown = await omar.app.notifications.listAsync();
  return shown.map(
    ({ request: { content } }) => `${content.title}: ${content.body}`,
  );
}

test('a closed phone says who has written, and what', async () => {
  omar.end();
  const messageId = await write(amal, 'The harbour at six?');
  await omar.wake();
  await omar.app.receive(pushOf({ messageId }));
  expect(await tray()).toEqual(['Amal: The harbour at six?']);
});
