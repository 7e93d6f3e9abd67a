import { expect, test } from 'vitest';

import { newPhone } from '../../../test/phone';
import { signIn } from '../../../test/signIn';

test('a theme chosen offline holds, and reaches the account later', async () => {
  const phone = newPhone('theme');
  const start = async () => {
    const app = await phone.start(async () => ({
      ...(await import('./accountAppearance')),
      ...(await import('../../sync/userSettingsService')),
      ...(await import('../../services/authStore')),
      ...(await import('../../services/supabase')),
      ...(await import('../../theme/appearanceStore')),
    }));
    await app.useAuthStore.getState().initialize();
    app.loadStoredAppearance(app.APPEARANCE_KEY);
    return app;
  };
  const first = await start();
  await signIn(first.supabase);
  await first.chooseAppearance('light');
  phone.setOnline(false);
  await expect(first.chooseAppearance('dark')).rejects.toThrow();
  phone.end();

  phone.setOnline(true);
  const next = await start();
  expect((await next.getUserSettings()).appearance).toBe('light');
  await next.syncAppearance();
  expect((await next.getUserSettings()).appearance).toBe('dark');
  // From here on it follows what other phones of the account choose.
  await next.updateAppearance('system');
  await next.syncAppearance();
  expect(next.useAppearanceStore.getState().appearance).toBe('system');
});
