import { beforeAll, expect, test, vi } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';
import { done, newGroup } from '../../test/people';
import type { Message } from '../database/records';

const CHATS = 50;
const MESSAGES = 1_000;

const startPhone = (name: string) =>
  newChatPhone(name, {
    with: () => [
      import('../crypto/MessageCryptoService'),
      import('../crypto/encryptByDefault'),
      import('../database/dao/reactionsDao'),
      import('./editHistory'),
      import('./reactions'),
    ],
  });
type Phone = Awaited<ReturnType<typeof startPhone>>;

let phones: Phone[];
beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  phones = [];
  for (const name of ['amal', 'omar', 'sara']) {
    const phone = await startPhone(name);
    // Some of the groups below are to stay readable.
    await phone.app.useEncryptByDefaultStore.getState().setEnabled(false);
    phones.push(phone);
  }
});

/** What a person sees of a chat. */
async function seen({ app, read }: Phone, chat: string) {
  const messages = await read(chat);
  const reactions = await app.getReactionsForMessages(
    messages.map(({ id }) => id),
  );
  return messages.map(({ id, content, editedAt, deletedAt }) => ({
    content,
    edited: editedAt !== null,
    deleted: deletedAt !== null,
    reactions: (reactions.get(id) ?? [])
      .map(({ userId, emoji }) => `${userId} ${emoji}`)
      .sort(),
  }));
}

const wait = { timeout: 600_000, interval: 1_000 };

/** For everyone: the server changes the row, and tells who is there. */
async function edit({ app }: Phone, message: Message, text: string) {
  const { id, conversationId, keyEpoch, encryptionVersion } = message;
  const content = encryptionVersion
    ? await app.MessageCryptoService.encrypt(
        conversationId,
        keyEpoch,
        text,
        message,
      )
    : text;
  await done(
    app.supabase
      .from('messages')
      .update({ [encryptionVersion ? 'ciphertext' : 'content']: content })
      .eq('id', id),
  );
}

const deleteForEveryone = ({ app }: Phone, { id }: Message) =>
  done(
    app.supabase
      .from('messages')
      .update({ deleted_at: new Date().toISOString() })
      .eq('id', id),
  );

async function makeGroups([amal, ...others]: Phone[]): Promise<string[]> {
  if (!amal) return [];
  const members = others.map(({ person }) => person);
  const chats: string[] = [];
  for (let index = 0; index < CHATS; index += 1) {
    const chat = await newGroup(amal.person, `Group ${index}`, members);
    if (index % 5 === 0)
      await amal.app.SessionKeyService.activateEncryption(chat);
    chats.push(chat);
  }
  return chats;
}

test('a phone that was away shows exactly what the others show', async () => {
  const [amal, omar, sara] = phones as [Phone, Phone, Phone];
  const chats = await makeGroups(phones);
  const everythingOf = (phone: Phone) =>
    Promise.all(chats.map((chat) => seen(phone, chat)));
  const allHold = (count: number, who: Phone[]) =>
    expect
      .poll(async () => {
        const all = await Promise.all(who.map(everythingOf));
        return all.map((chatsOfPhone) => chatsOfPhone.flat().length);
      }, wait)
      .toEqual(who.map(() => count));
  async function writeAround(from: number, to: number) {
    for (let index = from; index < to; index += 1)
      await (index % 2 ? amal : omar).write(
        chats[index % CHATS] ?? '',
        `message ${index}`,
      );
  }

  await writeAround(0, 100);
  await allHold(100, phones);
  const chat = chats[0] ?? '';
  const [old] = await omar.read(chat);
  await omar.app.toggleReaction(old?.id ?? '', chat, omar.userId, '👍');
  await expect
    .poll(async () => (await seen(sara, chat))[0]?.reactions, wait)
    .toEqual([`${omar.userId} 👍`]);

  sara.setOnline(false);
  await writeAround(100, 100 + MESSAGES);
  await allHold(100 + MESSAGES, [amal, omar]);
  for (const chat of chats) {
    // Old ones that she holds, and new ones that she has never seen.
    const own = (await omar.read(chat)).filter(
      ({ senderId }) => senderId === omar.userId,
    );
    for (const [index, message] of [
      ...own.slice(0, 3),
      ...own.slice(-3),
    ].entries())
      if (index % 3 === 0)
        await edit(omar, message, `${message.content}, edited`);
      else if (index % 3 === 1) await deleteForEveryone(omar, message);
      else await amal.app.toggleReaction(message.id, chat, amal.userId, '🎉');
  }
  await omar.app.toggleReaction(old?.id ?? '', chat, omar.userId, '👍');

  sara.setOnline(true);
  await allHold(100 + MESSAGES, phones);
  for (const chat of chats) await sara.app.catchUpConversationOnce(chat);
  const truth = await everythingOf(amal);
  expect(truth.flat().filter(({ edited }) => edited)).toHaveLength(50);
  await expect.poll(() => everythingOf(omar), wait).toEqual(truth);
  await expect.poll(() => everythingOf(sara), wait).toEqual(truth);

  const edited = (await sara.read(chat)).find(({ editedAt }) => editedAt);
  const versions = await sara.app.getEditHistory(chat, edited?.id ?? '');
  expect(versions.map(({ content }) => `${content}, edited`)).toEqual([
    edited?.content,
  ]);
}, 1_800_000);
