import { expect, test } from 'vitest';

import { newPhone } from '../../../test/phone';
import { signIn } from '../../../test/signIn';

test('a choice made offline holds here, and reaches the account later', async () => {
  const phone = newPhone('choices');
  const start = async () => {
    const app = await phone.start(async () => ({
      ...(await import('./notificationChoices')),
      ...(await import('./privacy')),
      ...(await import('../../sync/userSettingsService')),
      ...(await import('../../services/authStore')),
      ...(await import('../../services/supabase')),
      ...(await import('../../store/networkStore')),
    }));
    await app.useAuthStore.getState().initialize();
    return app;
  };
  const shown = (app: Awaited<ReturnType<typeof start>>) =>
    app.useNotificationChoices.getState().settings;

  const first = await start();
  await signIn(first.supabase);
  await first.syncNotificationChoices();
  phone.setOnline(false);
  first.useNetworkStore.setState({ isConnected: false });
  const choosing = first.chooseNotifications({ preview: false });
  expect(shown(first)).toMatchObject({ preview: false, groups: true });
  await expect(choosing).rejects.toThrow();
  expect(first.getShowMessageText()).toBe(false);
  phone.end();

  phone.setOnline(true);
  const next = await start();
  // Another phone of the account has chosen something else meanwhile.
  await next.updateNotificationSettings({ groups: false });
  await next.syncNotificationChoices();
  const settled = {
    messages: true,
    groups: false,
    calls: true,
    preview: false,
  };
  expect(shown(next)).toEqual(settled);
  expect((await next.getUserSettings()).notifications).toEqual(settled);

  await next.updateNotificationSettings({ preview: true });
  await next.syncNotificationChoices();
  expect(next.getShowMessageText()).toBe(true);
});
