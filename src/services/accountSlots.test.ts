import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

const start = (
  phone = newPhone('phone', { backendUrl: 'http://127.0.0.1:9' }),
) =>
  phone.start(async () => ({
    ...(await import('./accountSlots')),
    ...(await import('./accountSwitch')),
    ...(await import('./callActivity')),
    ...(await import('../platform/restart.node')),
    ...(await import('../platform/secureStore')),
    ...(await import('./supabase')),
  }));

const account = (slot: '' | '1' | '2' | '3', userId: string) => ({
  slot,
  userId,
  username: userId,
  displayName: userId,
  avatarUrl: null,
  phone: null,
});

test('names of each slot’s keys and files', async () => {
  const { scopedKey, scopedFileName } = await start();
  expect(scopedKey('ovu_server_url')).toBe('ovu_server_url');
  expect(scopedKey('ovu_server_url', '2')).toBe('ovu_server_url_s2');
  expect(
    ['a.db', 'a.b.db', 'media', '.hidden'].map((name) =>
      scopedFileName(name, '1'),
    ),
  ).toEqual(['a_s1.db', 'a.b_s1.db', 'media_s1', '.hidden_s1']);
  expect(scopedFileName('a.db', '')).toBe('a.db');
});

test('what can’t be read counts as nothing', async () => {
  const phone = newPhone('phone', { backendUrl: 'http://127.0.0.1:9' });
  const { secureStore, ...slots } = await start(phone);
  const registry = 'ovu_account_slots_v1';
  secureStore.setItem(registry, 'no list');
  expect(slots.listAccounts()).toEqual([]);
  const omar = account('2', 'omar');
  secureStore.setItem(
    registry,
    JSON.stringify([omar, account('1', ''), { ...omar, slot: '9' }, null]),
  );
  expect(slots.listAccounts()).toEqual([omar]);
  secureStore.setItem('ovu_account_alerts_2', 'many');
  slots.bumpAccountAlerts('2');
  expect(slots.accountAlerts('2')).toBe(1);

  for (const value of ['', '1', 's9', 'two']) {
    secureStore.setItem('ovu_active_account_slot', value);
    expect((await start(phone)).ACTIVE_SLOT, value).toBe('');
  }
});

test('a person has one slot, and a slot one person', async () => {
  const slots = await start();
  slots.rememberAccount(account('3', 'amal'));
  slots.rememberAccount(account('1', 'omar'));
  slots.rememberAccount(account('2', 'amal'));
  slots.rememberAccount(account('1', 'rana'));
  expect(slots.userIdsOnThisPhone()).toEqual(['rana', 'amal']);

  slots.bumpAccountAlerts('1');
  const { accounts, otherAlerts } = slots.useAccountSlotsStore.getState();
  expect(accounts.map(({ slot }) => slot)).toEqual(['1', '2']);
  expect(otherAlerts).toBe(1);
});

test('switching, adding and giving up', async () => {
  const phone = newPhone('phone', { backendUrl: 'http://127.0.0.1:9' });
  const first = await start(phone);
  const openChat = {
    type: 'open_chat',
    userId: 'omar',
    conversationId: 'c',
  } as const;
  await first.switchToSlot('1', openChat);
  expect(first.restartCount()).toBe(1);

  const second = await start(phone);
  expect(second.ACTIVE_SLOT).toBe('1');
  expect(second.accountAlerts('1')).toBe(0);
  expect(second.takePendingAccountAction()).toEqual(openChat);
  expect(second.takePendingAccountAction()).toBeNull();
  await second.beginAddingAccount();

  // The first slot had no account, so it was the free one.
  const third = await start(phone);
  expect(third.ACTIVE_SLOT).toBe('');
  await third.cancelAddingAccount();

  const fourth = await start(phone);
  expect(fourth.ACTIVE_SLOT).toBe('1');
  for (const slot of ['', '2', '3'] as const)
    fourth.rememberAccount(account(slot, `user ${slot}`));
  await expect(fourth.beginAddingAccount()).rejects.toThrow(
    fourth.PhoneFullError,
  );
  fourth.watchCallActivity({
    isBusy: () => true,
    hangUp: () => undefined,
  });
  await expect(fourth.switchToSlot('3')).rejects.toThrow(
    fourth.CallInProgressError,
  );
  expect(fourth.restartCount()).toBe(0);
  expect((await start(phone)).ACTIVE_SLOT).toBe('1');
});

test('a slot in which somebody is signed in is not free, though its entry is lost', async () => {
  const phone = newPhone('phone', { backendUrl: 'http://127.0.0.1:9' });
  const first = await start(phone);
  await first.switchToSlot('1');
  await first.secureStore.setItemAsync(
    first.SESSION_STORAGE_BASE_KEY,
    JSON.stringify({
      user: { id: 'amal', phone: '96170000001' },
      access_token: 'a',
      refresh_token: 'b',
    }),
  );

  const second = await start(phone);
  await second.beginAddingAccount();
  expect(second.listAccounts()).toMatchObject([
    { slot: '', userId: 'amal', displayName: '+96170000001' },
  ]);
  expect((await start(phone)).ACTIVE_SLOT).toBe('2');
});
