import { expect, test, vi } from 'vitest';

import { newPhone } from '../../../test/phone';

test('with the lock on, an application that was left shows nothing', async () => {
  const phone = newPhone('phone', { backendUrl: 'http://127.0.0.1:9' });
  const app = await phone.start(async () => ({
    ...(await import('./appLockService')),
    ...(await import('./hideWhileAway')),
    ...(await import('../../platform/appState.node')),
    ...(await import('../../platform/screenCapture')),
  }));
  const hide = vi.spyOn(app.screenCapture, 'preventAsync');
  const show = vi.spyOn(app.screenCapture, 'allowAsync');
  const end = app.hideWhileAway();
  await app.setAppLockEnabled(true);
  app.setAppVisibility('background');
  await vi.waitFor(() => expect(hide).toHaveBeenCalledTimes(1));
  app.setAppVisibility('active');
  expect(show).toHaveBeenCalledTimes(1);

  // Whoever comes back at once, or signs out, isn't hidden for ever.
  app.setAppVisibility('background');
  app.setAppVisibility('active');
  app.setAppVisibility('background');
  end();
  await app.isAppLockEnabled();
  expect(hide).toHaveBeenCalledTimes(show.mock.calls.length);
});
