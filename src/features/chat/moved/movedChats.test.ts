import { expect, test, vi } from 'vitest';

import { type ChatPhone, twoInChat } from '../../../../test/chatPhone';

const day = (hour: number) => Date.UTC(2019, 4, 1, hour);

const exported = (authors: string[]) => ({
  title: 'Omar',
  chat: {
    authors,
    messages: [
      { author: 0, at: day(8), text: 'Are you up?' },
      { author: 1, at: day(9), text: 'نعم 👨‍👩‍👧' },
      ...(authors.length > 2
        ? [{ author: 2, at: day(10), text: 'Me too' }]
        : []),
    ],
  },
});

const features = () =>
  [
    import('../../import/chatImport'),
    import('../../people/contactsService'),
    import('../../../media/attachmentCache'),
    import('../sending/changeMessage'),
    import('./allowance'),
    import('./takeIn'),
  ] as const;

const begin = () => twoInChat({ with: features });
type Phone = Awaited<ReturnType<typeof begin>>['amal'];

/** As the chat's screen does it. */
async function move(
  { app, userId, sendFile }: Phone,
  chat: string,
  {
    authors = ['Amal', 'Omar'],
    importedBy = userId,
    change = (text: string) => text,
  } = {},
) {
  const { uri, name } = await app.writeHistoryFile(
    exported(authors),
    0,
    importedBy,
  );
  const bytes = new TextEncoder().encode(
    change(await app.files.readTextAsync(uri)),
  );
  return sendFile(chat, bytes, {
    messageType: 'document',
    storageBucket: 'documents',
    mimeType: 'application/json',
    fileName: name,
  });
}

const visit = ({ app, userId }: Phone, chat: string) =>
  app.createTakingIn({ id: chat, ownUserId: userId }).takeWaiting();

/** Looks at the chat, and again after the next start. Answers which files came. */
async function fetchedInTwoStarts(phone: Phone, chat: string) {
  const fetched: string[] = [];
  async function visitAndCount() {
    phone.setFate((url) => {
      const [, path] = /\/object\/sign\/([^?]*)\?token=/.exec(url) ?? [];
      if (path) fetched.push(path);
      return 'arrives';
    });
    await visit(phone, chat);
  }
  await visitAndCount();
  phone.end();
  await phone.reopen();
  await visitAndCount();
  return fetched;
}

const cardOf = async ({ read }: Pick<ChatPhone, 'read'>, chat: string) =>
  vi.waitUntil(async () =>
    (await read(chat)).find(
      ({ messageType, id, clientMessageId }) =>
        messageType === 'document' && id !== clientMessageId,
    ),
  );

/** Who said what, above the card. */
const oldMessages = async (phone: Phone, chat: string) =>
  (await phone.read(chat)).flatMap(({ imported, senderId, content }) =>
    imported ? `${senderId === phone.userId ? 'I' : senderId}: ${content}` : [],
  );

test('both see a moved chat, a stranger only after a tap, and nobody once its card is gone', async () => {
  const { amal, omar, chat } = await begin();
  await move(amal, chat);
  await visit(amal, chat);
  const own = ['I: Are you up?', `${omar.userId}: نعم 👨‍👩‍👧`];
  expect(await oldMessages(amal, chat)).toEqual(own);

  const card = await cardOf(omar, chat);
  await vi.waitUntil(async () => (await omar.files(chat)).length > 0);
  await visit(omar, chat);
  expect(await oldMessages(omar, chat)).toEqual([]);
  const [file] = await omar.files(chat);
  await omar.app.openMovedChat(file!, card);
  expect(await oldMessages(omar, chat)).toEqual([
    `${amal.userId}: Are you up?`,
    'I: نعم 👨‍👩‍👧',
  ]);

  // Another one comes by itself, now that they know each other.
  await omar.app.addContact(amal.userId);
  await move(amal, chat, { authors: ['Amal', 'Omar', 'Layla'] });
  await vi.waitUntil(async () => (await omar.files(chat)).length > 1);
  await visit(omar, chat);
  expect((await oldMessages(omar, chat)).toSorted()).toEqual(
    [
      `${amal.userId}: Are you up?`,
      `${amal.userId}: Are you up?`,
      'I: نعم 👨‍👩‍👧',
      'wa:author:Omar: نعم 👨‍👩‍👧',
      'wa:author:Layla: Me too',
    ].toSorted(),
  );

  await amal.app.deleteForEveryone(await cardOf(amal, chat));
  await vi.waitUntil(async () => (await oldMessages(omar, chat)).length === 3);
  await visit(omar, chat);
  await visit(amal, chat);
  expect(await oldMessages(omar, chat)).toHaveLength(3);
  expect(await oldMessages(amal, chat)).toHaveLength(3);
});

test('what only looks like a moved chat stays a document', async () => {
  const { amal, omar, chat } = await begin();
  await omar.app.addContact(amal.userId);
  await move(amal, chat, { importedBy: omar.userId });
  await move(amal, chat, { change: (text) => text.slice(1) });
  await move(amal, chat, { change: (text) => text.padEnd(33 * 1024 ** 2) });
  await vi.waitUntil(async () => (await omar.files(chat)).length === 3, 60_000);
  await omar.app
    .getDatabase()
    .then((db) => db.runAsync('UPDATE attachments SET byte_size = 1000'));
  await visit(omar, chat);
  // Larger than it says, so that it waits for a tap.
  const [, , large] = await omar.files(chat);
  const cards = await omar.app.getMessagesByIds([large!.messageId]);
  await omar.app.openMovedChat(large!, cards.get(large!.messageId)!);
  expect(await oldMessages(omar, chat)).toEqual([]);
  expect(
    (await omar.files(chat)).map(({ broughtHistory }) => broughtHistory),
  ).toEqual([false, false, false]);
});

test('a file that turns out to be wrong is fetched only once', async () => {
  const { amal, omar, chat } = await begin();
  await omar.app.addContact(amal.userId);
  await move(amal, chat);
  const file = await vi.waitUntil(async () => (await omar.files(chat))[0]);
  // It may have come ahead.
  await omar.app.ensureAttachmentCached(file);
  await omar.app.forgetCachedAttachment(file);
  const db = await omar.app.getDatabase();
  await db.runAsync("UPDATE attachments SET digest = 'of another'");
  const fetched = await fetchedInTwoStarts(omar, chat);
  expect(await oldMessages(omar, chat)).toEqual([]);
  expect(fetched).toHaveLength(1);
});

test('of one person only so much comes by itself in a day, whatever the cards say', async () => {
  const { amal, omar, chat } = await begin();
  await omar.app.addContact(amal.userId);
  for (const title of ['first', 'second', 'third'])
    await move(amal, chat, {
      change: (text) =>
        text.replace('Are you up?', title).padEnd(17 * 1024 ** 2),
    });
  await vi.waitUntil(async () => (await omar.files(chat)).length === 3, 60_000);
  const db = await omar.app.getDatabase();
  await db.runAsync('UPDATE attachments SET byte_size = 1000');
  const fetched = await fetchedInTwoStarts(omar, chat);
  const first = [`${amal.userId}: first`, 'I: نعم 👨‍👩‍👧'];
  expect(await oldMessages(omar, chat)).toEqual(first);
  expect(fetched).toHaveLength(2);

  const waiting = (await omar.files(chat)).filter(
    ({ broughtHistory }) => broughtHistory === null,
  );
  expect(waiting).toHaveLength(2);
  const cards = await omar.app.getMessagesByIds(
    waiting.map(({ messageId }) => messageId),
  );
  for (const file of waiting)
    await omar.app.openMovedChat(file, cards.get(file.messageId)!);
  expect(await oldMessages(omar, chat)).toHaveLength(6);
});

test('what lies in several chats counts together', async () => {
  const { amal, omar } = await begin();
  const allowed: number[] = [];
  const open = () =>
    omar.app.withinAllowance(amal.userId, 1_000, async (limits) => {
      allowed.push(limits.mostBytes ?? Infinity);
      limits.onFetched?.(20 * 1024 ** 2);
    });
  await Promise.all([open(), open(), open()]);
  expect(allowed).toEqual([32 * 1024 ** 2, 12 * 1024 ** 2]);
});

test('what is younger than the chat says who brought it', async () => {
  const { amal, omar, chat } = await begin();
  await omar.app.renameContact(amal.userId, 'Amal');
  await move(amal, chat, {
    authors: ['Amal', 'Omar', 'Layla'],
    change: (text) => text.replace(String(day(10)), String(Date.now())),
  });
  await vi.waitUntil(async () => (await omar.files(chat)).length > 0);
  for (const [phone, name] of [
    [omar, 'Amal'],
    [amal, 'You'],
  ] as const) {
    await visit(phone, chat);
    const old = (await phone.read(chat)).flatMap(({ imported, content }) =>
      imported ? [[content, imported.broughtBy]] : [],
    );
    expect(old).toEqual([
      ['Are you up?', undefined],
      ['نعم 👨‍👩‍👧', undefined],
      ['Me too', name],
    ]);
  }
});
