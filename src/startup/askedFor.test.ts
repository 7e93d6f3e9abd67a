import { beforeEach, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';

const phone = newPhone('phone', { backendUrl: 'http://127.0.0.1:9' });
const start = async (userId: string | null) => {
  const app = await phone.start(async () => ({
    ...(await import('./askedFor')),
    ...(await import('./incomingLinks')),
    ...(await import('../services/accountSlots')),
    ...(await import('../services/authStore')),
    ...(await import('../platform/openingLink')),
  }));
  const signIn = (id: string | null) =>
    app.useAuthStore.setState({
      session: id === null ? null : ({ user: { id } } as never),
    });
  signIn(userId);
  return { ...app, signIn };
};
type App = Awaited<ReturnType<typeof start>>;

const chatOf = (userId: string) =>
  ({ type: 'open_chat', userId, conversationId: 'harbour' }) as const;

let app: App;
beforeEach(async () => {
  app = await start('amal');
});

test.each<[string, (app: App) => void]>([
  ['tapped', ({ openWhenInside }) => openWhenInside(chatOf('amal'))],
  [
    'tapped before a restart',
    ({ setPendingAccountAction }) => setPendingAccountAction(chatOf('amal')),
  ],
])('a chat that was %s opens for its owner alone', (_, ask) => {
  ask(app);
  expect(app.takeAwaited()).toEqual(chatOf('amal'));
  expect(app.takeAwaited()).toBeNull();
  ask(app);
  app.signIn('sara');
  expect(app.takeAwaited()).toBeNull();
  app.signIn('amal');
  expect(app.takeAwaited()).toBeNull();
});

test('a late tap shows the next person no chat', () => {
  app.signIn('sara');
  const opened: unknown[] = [];
  app.setOpener((asked) => opened.push(asked));
  app.openWhenInside(chatOf('amal'));
  expect(opened).toEqual([]);
});

test('a link is for whoever comes, once, unless somebody was signed in', async () => {
  const link = { path: 'ovuwendral://u/omar', initial: true };
  const wish = { type: 'open_link', path: '/u/omar' };
  app.signIn(null);
  await app.redirectSystemPath(link);
  app.signIn('sara');
  expect(app.takeAwaited()).toEqual({ ...wish, userId: null });

  // The system hands it over again.
  const restarted = await start('omar');
  vi.spyOn(restarted.openingLink, 'take').mockReturnValueOnce(null);
  expect(await restarted.redirectSystemPath(link)).toBe('/');
  expect(restarted.takeAwaited()).toBeNull();

  const next = await start('amal');
  next.rememberAccount({
    slot: '',
    userId: 'amal',
    username: '',
    displayName: '',
    avatarUrl: null,
    phone: null,
  });
  await next.redirectSystemPath(link);
  next.signIn('sara');
  expect(next.takeAwaited()).toBeNull();
});
