import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';

test('the phone knows for whom to ring, and whose names to hide', async () => {
  const phone = newPhone('closed', { backendUrl: 'http://127.0.0.1:1' });
  const app = await phone.start(async () => ({
    ...(await import('./ringWhileClosed')),
    ...(await import('../../services/chatLock')),
    ...(await import('../../platform/callDevice')),
    ...(await import('../../platform/secureStore')),
    ...(await import('../../services/accountSlots')),
    ...(await import('../../services/lockedChats')),
  }));
  const tell = vi.spyOn(app.callDevice, 'setAccounts');
  const rest = { username: 'a', avatarUrl: null, phone: null };
  const account = (slot: '' | '1', userId: string, displayName: string) =>
    app.rememberAccount({ ...rest, slot, userId, displayName });
  account('', 'amal', 'Amal');
  account('1', 'worker', 'Work');
  const key = app.scopedKey(app.LOCKED_CHATS_KEY, '1');
  await app.secureStore.setItemAsync(key, '["desk"]');

  const own = { userId: 'amal', label: '', hiddenChats: null };
  const work = { userId: 'worker', label: 'Work', hiddenChats: ['desk'] };
  const told = (accounts: object[]) =>
    vi.waitFor(() => expect(tell).toHaveBeenLastCalledWith(accounts));
  app.letPhoneRingAlone();
  await told([own, work]);
  await app.useChatLockStore.getState().setLocked('chat', true);
  await told([{ ...own, hiddenChats: ['chat'] }, work]);
  app.forgetAccount('');
  await told([work]);
});
