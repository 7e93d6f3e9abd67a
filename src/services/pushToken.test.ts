/*
 * Follows a push token from registration to sign-out, and the asking for permission that comes
 * before it. The first two tests read the token rows through the signed-in client, so what counts
 * is what the server holds. All tests share `state`, the permission that the stubbed browser
 * reports, and change it midway to play the owner's part.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { newPhone, type Phone } from '../../test/phone';
import { newNumber, signIn } from '../../test/signIn';

const DAY = 24 * 60 * 60 * 1_000;

/** What the system answers about notifications, and how often it was asked. */
let state: PermissionState;
/**
 * Asking the system counts as a refusal: it sets the shared state, too.
 */
const requests = vi.fn(async () => (state = 'denied'));

beforeEach(() => {
  state = 'granted';
  requests.mockClear();
  // A getter, so that a status object obtained earlier also tells of a later change.
  const query = async () => ({
    get state() {
      return state;
    },
  });
  vi.stubGlobal('navigator', { permissions: { query } });
  vi.stubGlobal('Notification', { requestPermission: requests });
});

const start = (phone: Phone) =>
  phone.start(async () => ({
    ...(await import('./askForNotifications')),
    ...(await import('./pushToken')),
    ...(await import('./supabase')),
    ...(await import('./authStore')),
    ...(await import('../features/auth/logout')),
    ...(await import('../platform/appState.node')),
    ...(await import('../platform/pushes.node')),
    ...(await import('../store/permissionPrimers')),
  }));

type App = Awaited<ReturnType<typeof start>>;

const tokens = async ({ supabase }: App) =>
  (await supabase.from('device_push_tokens').select('token')).data?.map(
    (row) => row.token,
  );

test('pushes come as long as somebody is signed in, and no longer', async () => {
  const phone = newPhone('leaving');
  const number = newNumber();
  const first = await start(phone);
  first.setPushToken('first');
  await first.useAuthStore.getState().initialize();
  await signIn(first.supabase, number);
  // A server that has never heard of several accounts on a phone.
  phone.setFate((_url, init) =>
    String(init?.body).includes('keep_user_ids')
      ? Response.json({ code: 'PGRST202', message: '' }, { status: 404 })
      : 'arrives',
  );
  // The first claim names keep_user_ids and gets PGRST202, so a second one without that list saves
  // the token.
  await first.refreshPushRegistration();
  expect(await tokens(first)).toEqual(['first']);

  // The server doesn't end the sign-in.
  phone.setFate((url) =>
    url.includes('/logout') ? new Response('{}', { status: 500 }) : 'arrives',
  );
  await expect(first.logout()).rejects.toThrow();
  // After a failed sign-out the token is registered again without anybody awaiting it, so the row
  // has to be polled for.
  await vi.waitFor(async () => expect(await tokens(first)).toEqual(['first']));
  phone.setFate(() => 'arrives');
  phone.end();

  // One that hasn't registered yet knows the address none the less.
  const second = await start(phone);
  second.setPushToken('first');
  await second.useAuthStore.getState().initialize();
  // savedToken is still null here, so the release first asks the system for the token and then
  // deletes its row.
  await second.logout();
  await second.refreshPushRegistration();

  const elsewhere = await start(newPhone('elsewhere'));
  await signIn(elsewhere.supabase, number);
  expect(await tokens(elsewhere)).toEqual([]);
});

test('pushes come as soon as somebody is back from allowing them', async () => {
  const app = await start(newPhone('allowed later'));
  await signIn(app.supabase);
  // Without permission no token is claimed and savedToken stays null, which is what lets the
  // return to 'active' try again.
  state = 'denied';
  app.followPushToken();
  app.setPushToken('late');
  await app.refreshPushRegistration();
  expect(await tokens(app)).toEqual([]);
  app.setAppVisibility('background');
  state = 'granted';
  app.setAppVisibility('active');
  await vi.waitFor(async () => expect(await tokens(app)).toEqual(['late']));
});

test('whoever says no isn’t asked again for three days', async () => {
  const app = await start(newPhone('asked', { backendUrl: '' }));
  const cards = vi.fn();
  app.usePermissionPrimerStore.subscribe(({ queue: [card] }) => {
    if (!card) return;
    cards();
    card.answer('notnow');
  });
  const { askForNotificationsIfNeeded: ask } = app;
  expect(await ask()).toBe(true);

  state = 'prompt';
  // Just the date stands still; real timers go on, so awaited work can finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  // The steps add up: a card at 0, none one millisecond before three days, and the second at
  // exactly three days.
  for (const [later, asked] of [
    [0, 1],
    [3 * DAY - 1, 1],
    [1, 2],
  ] as const) {
    vi.setSystemTime(Date.now() + later);
    expect(await ask()).toBe(false);
    expect(cards).toHaveBeenCalledTimes(asked);
  }
  state = 'denied';
  // The pause is over again, so the refusal alone explains why no third card comes.
  vi.setSystemTime(Date.now() + 3 * DAY);
  expect(await ask()).toBe(false);
  expect(cards).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
