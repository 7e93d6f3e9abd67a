import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test, vi } from 'vitest';

import { newPhone, type Phone } from '../../test/phone';
import { signIn } from '../../test/signIn';

async function start(phone: Phone) {
  const app = await phone.start(async () => ({
    ...(await import('./authStore')),
    ...(await import('./accountSlots')),
    ...(await import('./signOutHooks')),
    ...(await import('./supabase')),
    ...(await import('../platform/keyValueStore')),
    ...(await import('../platform/secureStore')),
  }));
  const follow = vi.spyOn(app.supabase.auth, 'onAuthStateChange');
  await app.useAuthStore.getState().initialize();
  const hear = follow.mock.calls[0]?.[0];
  const state = () => app.useAuthStore.getState();
  const loaded = (userId: string) =>
    vi.waitFor(() => expect(state().profileLoadedFor).toBe(userId));
  return { ...app, state, loaded, hear };
}

test('a sign-in lasts: known at once at the next start, also offline', async () => {
  const phone = newPhone('lasting');
  const first = await start(phone);
  expect(first.state()).toMatchObject({ session: null, isInitializing: false });
  const amal = await signIn(first.supabase);
  await first.loaded(amal);
  expect(first.state().profile).toMatchObject({ id: amal, needsSetup: true });
  expect(first.userIdsOnThisPhone()).toEqual([amal]);
  await first.supabase.rpc('complete_profile_setup', {
    new_username: `amal${Date.now()}`,
    new_display_name: 'Amal',
  });
  await first.state().refreshProfile();
  phone.end();

  phone.setOnline(false);
  const next = await start(phone);
  expect(next.state()).toMatchObject({
    session: { user: { id: amal } },
    profile: { displayName: 'Amal' },
    profileLoadedFor: amal,
  });
  // What the client says when the network lost a renewal, or the key store failed.
  await next.hear?.('INITIAL_SESSION', null);
  const read = vi.spyOn(next.secureStore, 'getItemAsync');
  read.mockRejectedValueOnce(new Error('Locked'));
  await next.hear?.('INITIAL_SESSION', null);
  await sleep(100);
  expect(next.state().session?.user.id).toBe(amal);

  // As older versions left it: one profile for all accounts of the phone.
  const { keyValueStore, secureStore, SESSION_STORAGE_BASE_KEY } = next;
  const isKnown = async () => {
    const { profile, profileLoadedFor } = (await start(phone)).state();
    return profile?.displayName === 'Amal' && profileLoadedFor === amal;
  };
  const shared = keyValueStore.getItem('ovu.ownProfile.v1') ?? '';
  keyValueStore.setItem('ovu.ownProfile.v1', '{"id":"omar"}');
  expect(await isKnown()).toBe(true);
  keyValueStore.setItem('ovu.ownProfile.v1', shared);
  const session = secureStore.getItem(SESSION_STORAGE_BASE_KEY) ?? '';
  secureStore.setItem(`${SESSION_STORAGE_BASE_KEY}_s1`, session);
  secureStore.setItem('ovu_account_slots_v1', '');
  secureStore.setItem('ovu_active_account_slot', 's1');
  expect(await isKnown()).toBe(true);
  expect(await isKnown()).toBe(true);
});

test('a sign-out leaves nothing of the person, not even what arrives late', async () => {
  const phone = newPhone('leaving');
  const app = await start(phone);
  const clear = vi.fn();
  app.onSignOut(() => {
    throw new Error('one that fails');
  });
  app.onSignOut(clear);
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const amal = await signIn(app.supabase);
  await app.loaded(amal);

  const late = app.state().refreshProfile();
  await app.supabase.auth.signOut({ scope: 'local' });
  await late;
  expect(app.state()).toMatchObject({
    session: null,
    profile: null,
    profileLoadedFor: null,
  });
  expect(app.listAccounts()).toEqual([]);
  expect(app.keyValueStore.getItem('ovu.ownProfile.v1')).toBeNull();
  expect(clear).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('a profile that the network withheld is asked for again', async () => {
  const phone = newPhone('unlucky');
  const app = await start(phone);
  phone.setFate((url) => (url.includes('/profiles') ? 'is lost' : 'arrives'));
  const amal = await signIn(app.supabase);
  await expect.poll(() => app.state().profileLoadedFor).toBe(amal);
  expect(app.state().profile).toBeNull();
  phone.setFate(() => 'arrives');
  await expect.poll(() => app.state().profile?.needsSetup).toBe(true);
});

test('the first start against another server renews the sign-in, once', async () => {
  const phone = newPhone('renewing');
  const renewals = vi.fn();
  phone.setFate((url) => {
    if (url.includes('grant_type=refresh_token')) renewals();
    return 'arrives';
  });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  const first = await start(phone);
  const amal = await signIn(first.supabase);
  await first.loaded(amal);
  await (await start(phone)).loaded(amal);
  expect(renewals).not.toHaveBeenCalled();

  const another = 'http://another.example';
  first.keyValueStore.setItem('ovu_server_url', another);
  for (let starts = 0; starts < 2; starts += 1) {
    const { loaded, keyValueStore } = await start(phone);
    await loaded(amal);
    await vi.waitFor(() =>
      expect(keyValueStore.getItem('ovu_server_url')).not.toBe(another),
    );
  }
  expect(renewals).toHaveBeenCalledOnce();

  const app = await start(phone);
  app.keyValueStore.setItem('ovu_server_url', another);
  const key = app.SESSION_STORAGE_BASE_KEY;
  const stored = JSON.parse(app.secureStore.getItem(key) ?? '{}');
  const unknown = { ...stored, refresh_token: 'unknown' };
  app.secureStore.setItem(key, JSON.stringify(unknown));
  const moved = await start(phone);
  expect(moved.state().session).not.toBeNull();
  await vi.waitFor(() => expect(moved.state().session).toBeNull());
  warn.mockRestore();
});
