import { mkdirSync, renameSync, rmdirSync } from 'node:fs';

import { expect, test, vi } from 'vitest';

import { type ChatPhone, twoInChat } from '../../../test/chatPhone';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../../database/dao/conversationsDao'),
    import('../../database/dao/phoneContactsDao'),
    import('../../platform/notifications.node'),
    import('../../services/accountSecureStore'),
    import('../../services/accountSlots'),
    import('../../services/chatChanges'),
    import('../../services/chatLock'),
    import('../../services/visibleChat'),
    import('../chat/sending/changeMessage'),
    import('../groups/groupService'),
    import('./privacy'),
  ],
});

type Told = {
  messageId: string;
  conversationId: string;
  groupName?: string;
};

const tellOf = (told: Told) =>
  omar.receivePush({
    kind: 'message',
    senderId: amal.userId,
    senderName: 'Amal',
    messageType: 'text',
    ...told,
  });

const write = async (text: string, conversationId = chat): Promise<Told> => ({
  conversationId,
  messageId: await amal.send(conversationId, text),
});

const messageOf = (phone: ChatPhone, { messageId }: Told) =>
  vi.waitUntil(async () =>
    (await phone.app.getMessagesByIds([messageId])).get(messageId),
  );

async function tray() {
  const shown = await omar.app.notifications.listAsync();
  return shown.map(
    ({ request: { content } }) => `${content.title}: ${content.body}`,
  );
}

/** Whoever opens the application knows what is new. */
async function lookAtPhone() {
  omar.app.setAppVisibility('active');
  await vi.waitFor(async () => expect(await tray()).toEqual([]));
  omar.app.setAppVisibility('background');
}

test('a closed phone says who has written, and what', async () => {
  omar.end();
  const told = await write('The harbour at six?');
  await omar.wake();
  await tellOf(told);
  expect(await tray()).toEqual(['Amal: The harbour at six?']);
  await vi.waitFor(async () =>
    expect(await messageOf(amal, told)).toMatchObject({
      syncStatus: 'delivered',
    }),
  );
  // The chat that a tap opens has it.
  omar.setOnline(false);
  expect(await omar.texts(chat)).toContain('The harbour at six?');
  omar.setOnline(true);
});

test('a phone that can’t open its data still says who has written', async () => {
  const { databasePath: file } = await omar.app.getDatabase();
  omar.end();
  const told = await write('Hello');
  renameSync(file, `${file}.away`);
  mkdirSync(file);
  await omar.wake();
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  await tellOf(told);
  expect(await tray()).toEqual(['Amal: New message']);
  errors.mockRestore();
  rmdirSync(file);
  renameSync(`${file}.away`, file);
});

test('a phone that can’t read its keys just now still says who has written', async () => {
  omar.end();
  const told = await write('Hello');
  await omar.wake();
  const vault = await omar.app.getItemAsync('ovu_local_key_vault_v1');
  await omar.app.setItemAsync('ovu_local_key_vault_v1', '?');
  await tellOf(told);
  expect(await tray()).toEqual(['Amal: New message']);
  await omar.app.setItemAsync('ovu_local_key_vault_v1', vault!);
});

test('a text that takes long follows in silence, unless nobody waits for it', async () => {
  omar.end();
  const first = await write('Bring the map');
  const second = await write('And the lamp');
  await omar.wake();
  const answers = omar.holdAnswers(/\/messages\?/);
  const telling = [tellOf(first), tellOf(second)];
  await vi.waitFor(async () =>
    expect(await tray()).toEqual(['Amal: New message', 'Amal: New message']),
  );
  await omar.app.notifications.dismissAsync(`message:${second.messageId}`);
  answers.release();
  await Promise.all(telling);
  expect(await tray()).toEqual(['Amal: Bring the map']);
  // One sound is enough for what comes at once.
  expect(omar.app.heard).toHaveLength(1);
});

test('an open phone tells of each message once, as it reads by now', async () => {
  await omar.reopen();
  omar.app.setAppVisibility('background');
  const told = await write('Are you there?');
  await messageOf(omar, told);
  await tellOf(told);
  await tellOf(told);
  expect(await tray()).toEqual(['Amal: Are you there?']);
  await amal.app.editMessage(await messageOf(amal, told), 'Are you here?');
  await vi.waitFor(async () =>
    expect(await tray()).toEqual(['Amal: Are you here?']),
  );
  expect(omar.app.heard).toHaveLength(1);
  await lookAtPhone();
  await tellOf(told);
  expect(await tray()).toEqual([]);
});

test.each<[string, (told: Told) => unknown]>([
  [
    'was read',
    async () => {
      await omar.open(chat);
      omar.app.chatsChanged([chat]);
    },
  ],
  [
    'was deleted here',
    async (told) => omar.app.deleteForMe(await messageOf(omar, told)),
  ],
  [
    'was deleted for everybody',
    async (told) => {
      await amal.app.deleteForEveryone(await messageOf(amal, told));
      await vi.waitUntil(async () => (await messageOf(omar, told)).deletedAt);
    },
  ],
  [
    'has expired',
    async ({ messageId }) => {
      const db = await omar.app.getDatabase();
      await db.runAsync(
        "UPDATE messages SET expires_at = '2020' WHERE id = ?",
        [messageId],
      );
      // The server gives it to nobody any more.
      omar.setFate((url) =>
        url.includes(`id=eq.${messageId}`) ? Response.json([]) : 'arrives',
      );
      omar.app.chatsChanged([chat]);
    },
  ],
])('nothing tells of a message that %s', async (_, happens) => {
  const early = await write('Never mind');
  await messageOf(omar, early);
  await happens(early);
  await tellOf(early);
  expect(await tray()).toEqual([]);

  const late = await write('Forget it');
  await messageOf(omar, late);
  await tellOf(late);
  expect(await tray()).toEqual(['Amal: Forget it']);
  await happens(late);
  await vi.waitFor(async () => expect(await tray()).toEqual([]));
  omar.setFate(() => 'arrives');
});

test('a message that was deleted here is told of only until that is known', async () => {
  const told = await write('Never mind');
  await omar.app.deleteForMe(await messageOf(omar, told));
  omar.end();
  await omar.wake();
  const answers = omar.holdAnswers(/\/messages\?/);
  const telling = tellOf(told);
  await vi.waitFor(async () =>
    expect(await tray()).toEqual(['Amal: New message']),
  );
  answers.release();
  await telling;
  expect(await tray()).toEqual([]);
  await omar.reopen();
  omar.app.setAppVisibility('background');
});

test('whoever looks at a chat hears of the others only', async () => {
  omar.app.setAppVisibility('active');
  await tellOf(await write('Do you see me?'));
  expect(await tray()).toEqual(['Amal: Do you see me?']);
  const leave = omar.app.setFocusedConversation(chat);
  await vi.waitFor(async () => expect(await tray()).toEqual([]));
  await tellOf(await write('Now you do'));
  expect(await tray()).toEqual([]);
  leave();
  omar.app.setAppVisibility('background');
});

test('of what comes in a burst, the newest that still stands is told of', async () => {
  omar.app.setAppVisibility('active');
  const burst = [await write('One'), await write('Two'), await write('Three')];
  const messages = [];
  for (const told of burst) messages.push(await messageOf(omar, told));
  await omar.app.deleteForMe(messages[2]!);
  await Promise.all(burst.map(tellOf));
  expect(await tray()).toContain('Amal: Two');
  expect(await tray()).not.toContain('Amal: Three');
  omar.app.setAppVisibility('background');
  await lookAtPhone();
});

test.each([
  ['brings all that was written meanwhile, in order', 'arrives', [0, 1, 2]],
  ['brings its own message where that fails', 'is lost', [1]],
] as const)('the first push after a break %s', async (_, fate, brought) => {
  omar.app.setAppVisibility('active');
  const before = await omar.texts(chat);
  omar.setUnheard(/message/);
  let fetched = 0;
  omar.setFate((url) => {
    if (/messages\?.*&id=eq/.test(url)) fetched += 1;
    return url.includes('sync_messages') ? fate : 'arrives';
  });
  const texts = ['Early', 'Later', 'Late'];
  const written: Told[] = [];
  for (const text of texts) written.push(await write(text));
  omar.changeNetwork();
  // A busy machine may need longer than a person waits.
  const { setTimeout } = globalThis;
  const timer = vi.spyOn(globalThis, 'setTimeout');
  timer.mockImplementation((job, ms, ...rest) =>
    setTimeout(job, ms === 4_000 ? 900_000 : ms, ...rest),
  );
  await tellOf(written[1]!);
  timer.mockRestore();
  expect((await omar.texts(chat)).slice(before.length)).toEqual(
    brought.map((place) => texts[place]),
  );
  expect(fetched).toBe(fate === 'arrives' ? 0 : 1);

  // Nothing is announced yet.
  for (const text of ['Later still', 'Last']) {
    texts.push(text);
    written.push(await write(text));
  }
  await tellOf(written.at(-1)!);
  expect((await omar.texts(chat)).slice(before.length)).toEqual(
    fate === 'arrives' ? texts : ['Later', 'Last'],
  );

  // Whatever failed is tried again.
  omar.setFate(() => 'arrives');
  omar.changeNetwork();
  await expect
    .poll(async () => (await omar.texts(chat)).slice(before.length))
    .toEqual(texts);
  omar.setUnheard(null);
  omar.app.setAppVisibility('background');
  await lookAtPhone();
});

test('a full tray makes room, and keeps the newest of each chat', async () => {
  const { notifications } = omar.app;
  const chats = Array.from({ length: notifications.most / 2 }, (_, i) => i);
  for (const body of ['older', 'newer'])
    for (const number of chats)
      await notifications.postAsync({
        identifier: `${body} ${number}`,
        title: `Chat ${number}`,
        body,
        data: { kind: 'message', conversationId: `${number}`, messageId: body },
        channel: 'messages',
      });
  await tellOf(await write('Is there room?'));
  expect(await tray()).toEqual(
    expect.arrayContaining([
      ...chats.map((number) => `Chat ${number}: newer`),
      'Amal: Is there room?',
    ]),
  );
  await lookAtPhone();
});

test('the newest five of a chat stand in the tray, and one for the others', async () => {
  const numbers = (from: number, through: number) =>
    Array.from({ length: through - from + 1 }, (_, i) => `Amal: ${from + i}`);
  const count = async (from: number, through: number) => {
    for (let number = from; number <= through; number += 1) {
      const told = await write(String(number));
      await messageOf(omar, told);
      await tellOf(told);
    }
    return (await tray()).sort();
  };
  expect(await count(1, 6)).toEqual(numbers(1, 6));
  expect(await count(7, 7)).toEqual(
    [...numbers(3, 7), 'Amal: +2 more messages'].sort(),
  );
  expect(await count(8, 8)).toContain('Amal: +3 more messages');
  const { setLocked } = omar.app.useChatLockStore.getState();
  await setLocked(chat, true);
  await vi.waitFor(async () =>
    expect(String(await tray())).not.toMatch(/Amal/),
  );
  await setLocked(chat, false);
  await lookAtPhone();
  expect(await count(1, 7)).toContain('Amal: +2 more messages');
  await lookAtPhone();
});

test('what may not be said stays unsaid', async () => {
  await omar.app.savePhoneContact({
    userId: amal.userId,
    phone: amal.number,
    name: 'Sister',
  });
  // Or she may not add him to a group.
  const contact = { owner_user_id: omar.userId, contact_user_id: amal.userId };
  await omar.app.supabase.from('contacts').upsert(contact);
  const family = await amal.app.createGroup(
    'Family',
    [omar.userId],
    crypto.randomUUID(),
  );
  const bake = async () => {
    const told = await write('The cake is hidden', family);
    await messageOf(omar, told);
    return { ...told, groupName: 'Family' };
  };
  const read = async (told?: Told) => {
    await tellOf(told ?? (await bake()));
    const [line] = await tray();
    const [shown] = await omar.app.notifications.listAsync();
    if (shown)
      await omar.app.notifications.dismissAsync(shown.request.identifier);
    return [line, Boolean(shown?.request.content.categoryIdentifier)];
  };
  expect(await read()).toEqual(['Sister · Family: The cake is hidden', true]);
  omar.app.setShowMessageText(false);
  expect(await read()).toEqual(['Sister · Family: New message', true]);
  omar.app.setShowMessageText(true);

  const onlyAdminsWrite = async (adminsOnlySend: boolean) => {
    await amal.app.updateGroupModeration(family, { adminsOnlySend });
    await vi.waitUntil(
      async () =>
        (await omar.app.getLocalConversation(family))?.adminsOnlySend ===
        adminsOnlySend,
    );
  };
  await onlyAdminsWrite(true);
  expect(await read()).toEqual(['Sister · Family: The cake is hidden', false]);
  await onlyAdminsWrite(false);

  const told = await bake();
  await tellOf(told);
  await omar.app.useChatLockStore.getState().setLocked(family, true);
  await vi.waitFor(async () =>
    expect(await tray()).toEqual(['Wendral: New message']),
  );
  await omar.app.notifications.dismissAsync(`message:${told.messageId}`);
  expect(await read()).toEqual(['Wendral: New message', false]);

  await omar.app.setConversationMuted(family, omar.userId, true);
  expect(await read()).toEqual([undefined, false]);
  await omar.app.setConversationMuted(family, omar.userId, false);
  const late = await bake();
  await omar.app.leaveGroup(family);
  expect(await read(late)).toEqual([undefined, false]);
});

test.each(['closed', 'in front'])(
  'whoever is added to a group again hears of it, also with the phone %s',
  async (state) => {
    const group = await amal.app.createGroup(
      'Boats',
      [omar.userId],
      crypto.randomUUID(),
    );
    await vi.waitUntil(() => omar.app.getLocalConversation(group));
    await omar.app.leaveGroup(group);
    if (state === 'closed') omar.end();
    else {
      omar.app.setAppVisibility('active');
      omar.setUnheard(/message|member|conversation/);
      omar.setFate((url) =>
        /conversations\?/.test(url) ? 'is lost' : 'arrives',
      );
    }
    await amal.app.addGroupMember(group, omar.userId);
    const told = await write('Welcome back', group);
    if (state === 'closed') await omar.wake();
    else omar.app.setNetwork('none');
    await tellOf({ ...told, groupName: 'Boats' });
    expect(await tray()).toEqual(['Sister · Boats: Welcome back']);
    omar.setUnheard(null);
    omar.setFate(() => 'arrives');
    await omar.reopen();
  },
);

test('a chat whose news take long holds up no other', async () => {
  const group = await amal.app.createGroup(
    'Trips',
    [omar.userId],
    crypto.randomUUID(),
  );
  omar.app.setAppVisibility('background');
  const told = await write('Never mind', group);
  const message = await messageOf(omar, told);
  await tellOf({ ...told, groupName: 'Trips' });
  expect(await tray()).toEqual(['Sister · Trips: Never mind']);
  const answers = omar.holdAnswers(/\/messages\?/);
  const messageId = crypto.randomUUID();
  const telling = tellOf({ conversationId: chat, messageId });
  await vi.waitUntil(() => answers.held() > 0);
  omar.app.chatsChanged([chat]);
  await omar.app.deleteForMe(message);
  await vi.waitFor(async () => expect(await tray()).toEqual([]));
  answers.release();
  await telling;
});

test('a phone that has lost its pushes says that something is new, while an account is there', async () => {
  const hearOfLoss = () => omar.app.receive({ data: { kind: 'lost_pushes' } });
  await hearOfLoss();
  expect(await tray()).toEqual(['Wendral: New message']);
  await lookAtPhone();
  const { rememberAccount, forgetAccount, accountInSlot } = omar.app;
  const account = accountInSlot('')!;
  forgetAccount('');
  await hearOfLoss();
  expect(await tray()).toEqual([]);
  rememberAccount(account);
});

test('each account’s notifications go when it is opened, and when it leaves all but who has it now', async () => {
  const post = (title: string, data: object) =>
    omar.app.notifications.postAsync({
      title,
      identifier: title,
      body: '',
      data: { conversationId: chat, ...data },
      channel: 'messages',
    });
  await post('call', { kind: 'missed_call' });
  await post('reminder', { kind: 'message_reminder' });
  omar.app.rememberAccount({
    slot: '1',
    userId: amal.userId,
    username: 'amal',
    displayName: 'Amal',
    avatarUrl: null,
    phone: null,
  });
  await post('other', { kind: 'message', recipientId: amal.userId });
  await post('gone', { kind: 'message', recipientId: 'signed out' });
  omar.app.setAppVisibility('active');
  await vi.waitFor(async () =>
    expect(await tray()).toEqual(['reminder: ', 'other: ']),
  );
  const kind = 'login_alert';
  await omar.receivePush({ kind, deviceName: 'Pixel 9' });
  const stop = omar.app.followTray(omar.userId);
  omar.app.useAuthStore.getState().setSession(null);
  stop();
  const taken = (device: string) =>
    expect.stringMatching(
      `^New sign-in .* signed in on ${device}\\. This phone`,
    );
  await vi.waitFor(async () =>
    expect(await tray()).toEqual(['other: ', taken('Pixel 9')]),
  );
  await omar.receivePush({ kind, recipientId: 'signed out' });
  expect(await tray()).toContainEqual(taken('an Android phone'));
});
