import { existsSync, mkdirSync, renameSync, rmdirSync } from 'node:fs';

import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';
import { newPhone, type Phone } from '../../test/phone';
import { codeTextedTo, newNumber, signIn } from '../../test/signIn';

/** For a test that starts the application again at each step of what it cuts short. */
const EACH_STEP_MS = 900_000;

async function start(phone: Phone) {
  const app = await phone.start(async () => ({
    ...(await import('./boot')),
    ...(await import('./accountLifecycle')),
    ...(await import('./startupStore')),
    ...(await import('../crypto/accountClaim')),
    ...(await import('../database/client')),
    ...(await import('../features/auth/logout')),
    ...(await import('../features/auth/phoneCode')),
    ...(await import('../sync/standing')),
    ...(await import('../services/appLockService')),
    ...(await import('../services/pinStore')),
    ...(await import('../platform/files')),
    ...(await import('../platform/keyValueStore')),
    ...(await import('../platform/restart.node')),
    ...(await import('../platform/secureStore')),
    ...(await import('../services/accountKeys')),
    ...(await import('../services/accountSecureStore')),
    ...(await import('../services/accountSlots')),
    ...(await import('../services/accountSwitch')),
    ...(await import('../services/authStore')),
    ...(await import('../services/freshSignIn')),
    ...(await import('../services/supabase')),
    ...(await import('../store/dialogs')),
    ...(await import('../sync/catchUp')),
    ...(await import('../sync/reactions')),
    ...(await import('../sync/receipts')),
    ...(await import('../theme/appearanceStore')),
  }));
  await app.boot();
  app.followAccount();
  const preparedFor = () => app.useStartupStore.getState().preparedFor;
  return {
    ...app,
    preparedFor,
    async enterCode(number: string) {
      await app.sendPhoneCode(number);
      await app.verifyPhoneCode(number, await codeTextedTo(number));
    },
    async signIn(number = newNumber()) {
      await this.enterCode(number);
      return vi.waitUntil(preparedFor);
    },
    /** What a dialog says. */
    told: () => app.useDialogStore.getState().queue[0]?.message,
    async write(text: string) {
      const db = await app.getDatabase();
      await db.runAsync("INSERT INTO drafts VALUES (?, 'text', '2026')", [
        text,
      ]);
    },
    async read() {
      const db = await app.getDatabase();
      const rows = await db.getAllAsync<{ conversation_id: string }>(
        'SELECT conversation_id FROM drafts',
      );
      return rows.map((row) => row.conversation_id);
    },
  };
}

test('two accounts on one phone see nothing of each other', async () => {
  const phone = newPhone('two accounts');
  const first = await start(phone);
  expect(first.preparedFor()).toBeNull();
  const amal = await first.signIn();
  await first.write('of amal');
  // Screens open only once the profile is there, and with it the account's entry.
  await vi.waitFor(() => expect(first.userIdsOnThisPhone()).toEqual([amal]));
  await first.beginAddingAccount();
  expect(first.restartCount()).toBe(1);

  const second = await start(phone);
  expect(second.ACTIVE_SLOT).toBe('1');
  expect(second.useAuthStore.getState().session).toBeNull();
  const omar = await second.signIn();
  expect(await second.read()).toEqual([]);
  await second.write('of omar');
  await vi.waitFor(() =>
    expect(second.userIdsOnThisPhone()).toEqual([amal, omar]),
  );
  await second.switchToSlot('');

  const third = await start(phone);
  expect(third.preparedFor()).toBe(amal);
  expect(await third.read()).toEqual(['of amal']);
});

test(
  'an account of this phone is never added once more, wherever that was cut short',
  async () => {
    const phone = newPhone('twice');
    const number = newNumber();
    const first = await start(phone);
    const amal = await first.signIn(number);
    await first.write('of amal');
    await vi.waitFor(() => expect(first.userIdsOnThisPhone()).toEqual([amal]));
    await first.claimAccountIfFresh();
    await first.beginAddingAccount();
    // Else it would hear of the next sign-in, and end the one that it shares.
    phone.end();

    let isBack = false;
    for (let step = 1; !isBack; step += 1) {
      const adding = await start(phone);
      expect(adding.ACTIVE_SLOT).toBe('1');
      const device = globalThis.phone;
      phone.endAtStep(step);
      signIn(adding.supabase, number).catch(() => undefined);
      const hasLeft = () => adding.restartCount() > 0;
      await vi.waitUntil(() => hasLeft() || device.ended, { interval: 1 });
      isBack = hasLeft();
      phone.end();

      let next = await start(phone);
      // Cut short before the phone knew who it was, or on the way back.
      if (next.ACTIVE_SLOT === '1') {
        expect(next.preparedFor()).toBeNull();
        if (next.restartCount() === 0) await next.cancelAddingAccount();
        phone.end();
        next = await start(phone);
      }
      expect(next.ACTIVE_SLOT).toBe('');
      expect(next.preparedFor()).toBe(amal);
      expect(await next.read()).toEqual(['of amal']);
      expect(await next.readSessionOf('1')).toBeNull();
      const { error } = await next.supabase.auth.refreshSession();
      expect(error).toBeNull();
      // Still on its way, it would end the next sign-in.
      await next.claimAccountIfFresh();
      await next.beginAddingAccount();
      phone.end();
    }
  },
  EACH_STEP_MS,
);

test('whoever lost their account to another phone finds all again, wherever they sign in', async () => {
  const phone = newPhone('old');
  const [amals, omars] = [newNumber(), newNumber()];
  type App = Awaited<ReturnType<typeof start>>;
  const afterRestart = async (app: App) => {
    await vi.waitUntil(() => app.restartCount() > 0);
    phone.end();
    return start(phone);
  };
  const signUp = async (app: App, number: string, draft: string) => {
    const userId = await app.signIn(number);
    await app.write(draft);
    await vi.waitUntil(() => app.accountOfUser(userId));
    return userId;
  };
  const home = await start(phone);
  const amal = await signUp(home, amals, 'of amal');
  await home.beginAddingAccount();
  const work = await afterRestart(home);
  const omar = await signUp(work, omars, 'of omar');
  (await newChatPhone('new', { number: amals })).end();
  await work.switchToSlot('');

  const lost = await afterRestart(work);
  const why = /^Your account was signed in on another phone/;
  await expect.poll(lost.told).toMatch(why);
  expect(lost.preparedFor()).toBeNull();
  // Not read yet, it is said again.
  phone.end();
  const later = await start(phone);
  expect(later.told()).toMatch(why);

  await later.enterCode(omars);
  const back = await afterRestart(later);
  expect(back.preparedFor()).toBe(omar);
  expect(await back.read()).toEqual(['of omar']);
  await back.beginAddingAccount();
  const third = await afterRestart(back);
  expect(third.ACTIVE_SLOT).toBe('2');
  await third.enterCode(amals);
  const found = await afterRestart(third);
  expect(found.preparedFor()).toBe(amal);
  expect(await found.read()).toEqual(['of amal']);
  expect(found.told()).toBeUndefined();
  phone.end();
});

test('whoever signs in where somebody was signed out finds neither their chats nor their PIN', async () => {
  const phone = newPhone('given away');
  // Not even who it was is known for sure: the profile never came.
  phone.setFate((url) => (/profiles/.test(url) ? 'is lost' : 'arrives'));
  const app = await start(phone);
  const number = newNumber();
  const amal = await app.signIn(number);
  await app.write('of amal');
  await app.setAppLockPin('1234');
  await app.setAppLockEnabled(true);
  phone.end();
  phone.setFate(() => 'arrives');
  (await newChatPhone('new', { number })).end();
  // It learns so while no screens are there.
  const asleep = await phone.start(async () => ({
    ...(await import('../services/supabase')),
    ...(await import('../sync/catchUp')),
    ...(await import('../sync/withoutScreens')),
  }));
  expect(await asleep.readyAccount()).toBe(amal);
  await expect(asleep.catchUpAllConversations()).rejects.toThrow('ended');
  await vi.waitFor(async () =>
    expect(await asleep.readSavedSession()).toBeNull(),
  );
  phone.end();

  const next = await start(phone);
  expect(next.told()).toMatch(/signed in on another phone/);
  expect(await next.signIn()).not.toBe(amal);
  expect(await next.read()).toEqual([]);
  expect(await next.isAppLockEnabled()).toBe(false);
  phone.end();
});

test('a phone that was closed too early takes the account at the next start, before all else', async () => {
  const phone = newPhone('early');
  const number = newNumber();
  const requests: string[] = [];
  let isLost = true;
  phone.setFate((url) => {
    const isClaim = url.includes('claim_active_device');
    if (isClaim || url.includes('sync_messages')) requests.push(url);
    return isClaim && isLost ? 'is lost' : 'arrives';
  });
  const app = await start(phone);
  await app.sendPhoneCode(number);
  await expect(app.verifyPhoneCode(number, '000000')).rejects.toThrow();
  expect(app.isFreshSignIn()).toBe(false);
  await app.signIn(number);
  expect(app.isFreshSignIn()).toBe(true);
  phone.end();

  isLost = false;
  requests.length = 0;
  const next = await start(phone);
  await next.catchUpAllConversations();
  expect(next.isFreshSignIn()).toBe(false);
  expect(requests[0]).toContain('claim_active_device');
  expect(requests.slice(1).join()).not.toContain('claim_active_device');
  phone.end();
});

test('whoever signs in after a sign-out finds a database that lasts', async () => {
  const phone = newPhone('signed out');
  const number = newNumber();
  const app = await start(phone);
  const amal = await app.signIn(number);
  await app.write('before');
  const contact = { isContact: true, canSeeOnline: true, canSeeLastSeen: true };
  await app.noteStanding('omar', contact);
  await app.logout();
  expect(app.preparedFor()).toBeNull();
  expect(app.listAccounts()).toEqual([]);
  expect(app.told()).toBeUndefined();

  await app.signIn(number);
  expect(await app.read()).toEqual([]);
  expect(app.lastStanding('omar')).toBeUndefined();
  await app.write('after');
  await app.noteStanding('sara', contact);
  phone.end();

  const next = await start(phone);
  expect(next.preparedFor()).toBe(amal);
  expect(await next.read()).toEqual(['after']);
  expect(next.lastStanding('sara')).toEqual(contact);
});

test(
  'nothing of an account stays, wherever its sign-out was cut short',
  async () => {
    const phone = newPhone('leaving');
    let isLeft = false;
    for (let step = 1; !isLeft; step += 1) {
      const app = await start(phone);
      await app.signIn();
      await app.write('secret');
      const { databasePath } = await app.getDatabase();
      const pictures = [
        `${app.files.cacheFolder}faces/omar.jpg`,
        `${app.files.documentsFolder}wendral-media/photo.jpg`,
      ];
      for (const uri of pictures) await app.files.writeAsync(uri, 'picture');
      app.keyValueStore.setItem('ovu_notif_show_text', '0');
      app.useAppearanceStore.getState().setAppearance('dark');
      phone.endAtStep(step);
      const device = globalThis.phone;
      void app.logout().then(() => (isLeft = true));
      await vi.waitUntil(() => isLeft || device.ended, { interval: 1 });
      phone.end();

      const next = await start(phone);
      expect(next.useAuthStore.getState().session).toBeNull();
      expect(next.listAccounts()).toEqual([]);
      expect(existsSync(databasePath)).toBe(false);
      for (const uri of pictures)
        expect(await next.files.infoAsync(uri)).toBeNull();
      for (const key of Object.keys(app.PER_ACCOUNT_PLAIN_KEYS))
        expect(next.keyValueStore.getItem(key), key).toBeNull();
      expect(next.secureStore.getItem(next.APPEARANCE_KEY)).toBeNull();
      expect(next.useAppearanceStore.getState().appearance).toBe('system');
      expect(await next.getItemAsync('ovu_local_key_vault_v1')).toBeNull();
      phone.end();
    }
  },
  EACH_STEP_MS,
);

test('what is under way at a sign-out reaches nobody else', async () => {
  const omar = await newChatPhone('omar', {
    with: () => import('../sync/reactions'),
  });
  const phone = newPhone('lent');
  const app = await start(phone);
  const amal = await app.signIn();
  const chat = await omar.app.openDirectConversation(amal);
  await omar.write(chat, 'For Amal');
  const everything = async () => {
    const db = await app.getDatabase();
    const tables = await db.getAllAsync<{ name: string }>(
      "SELECT name FROM sqlite_master WHERE type = 'table'",
    );
    const rows = tables.map(({ name }) =>
      db.getAllAsync(`SELECT * FROM "${name}"`),
    );
    return JSON.stringify(await Promise.all(rows));
  };
  await vi.waitFor(async () => expect(await everything()).toContain(chat));
  await omar.app.processQueueOnce();
  const [message] = await omar.read(chat);
  await omar.app.toggleReaction(message?.id ?? '', chat, omar.userId, '👍');
  await omar.write(chat, 'Still for Amal');

  const answers = phone.holdAnswers(/rest\/v1/);
  const passes = [
    app.catchUpAllConversations(),
    app.catchUpConversationOnce(chat),
    app.syncReactions(chat),
    app.syncNewestReceipts(amal),
  ];
  const ended = Promise.allSettled(passes);
  await expect.poll(answers.held).toBeGreaterThanOrEqual(passes.length);
  await app.logout();
  await app.signIn();
  answers.release();
  await ended;
  await app.catchUpAllConversations();
  const found = await everything();
  for (const trace of [chat, amal, omar.userId])
    expect(found).not.toContain(trace);
  omar.end();
  phone.end();
});

test('a database that can’t be opened is tried again, not replaced', async () => {
  const phone = newPhone('unreadable');
  const app = await start(phone);
  const amal = await app.signIn();
  await app.write('kept');
  const file = (await app.getDatabase()).databasePath;
  phone.end();
  renameSync(file, `${file}.away`);
  mkdirSync(file);

  const errors = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const next = await start(phone);
  const failedFor = () => next.useStartupStore.getState().failedFor;
  await vi.waitFor(() => expect(failedFor()).toBe(amal));
  errors.mockRestore();
  rmdirSync(file);
  renameSync(`${file}.away`, file);
  void next.retryPreparation();
  await vi.waitFor(() => expect(next.preparedFor()).toBe(amal));
  expect(await next.read()).toEqual(['kept']);
});

test(
  'nothing of a former owner stays, wherever the preparation was cut short',
  async () => {
    const phone = newPhone('new owner', { backendUrl: '' });
    const load = () =>
      phone.start(async () => ({
        ...(await import('./localAccount')),
        ...(await import('../database/client')),
        ...(await import('../services/accountSecureStore')),
      }));

    let isPrepared = false;
    for (let step = 1; !isPrepared; step += 1) {
      const app = await load();
      await app.prepareLocalAccount('amal');
      const db = await app.getDatabase();
      await db.runAsync("INSERT INTO drafts VALUES ('chat', 'secret', '2026')");
      await app.setItemAsync('ovu_identity_kx_priv', 'key');
      phone.endAtStep(step);
      const device = globalThis.phone;
      void app.prepareLocalAccount('omar').then(() => (isPrepared = true));
      await vi.waitUntil(() => isPrepared || device.ended, { interval: 1 });

      const next = await load();
      // Somebody who was never asked loses their backup to an empty one.
      expect(await next.prepareLocalAccount('omar')).toBe(true);
      const omars = await next.getDatabase();
      expect(await omars.getAllAsync('SELECT * FROM drafts')).toEqual([]);
      expect(await next.getItemAsync('ovu_identity_kx_priv')).toBeNull();
      phone.end();
    }
  },
  EACH_STEP_MS,
);
