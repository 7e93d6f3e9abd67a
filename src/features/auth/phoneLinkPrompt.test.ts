import { expect, test } from 'vitest';

import { newPhone } from '../../../test/phone';

const load = async () => ({
  ...(await import('./phoneLinkPrompt')),
  ...(await import('../../services/accountSecureStore')),
});

const DAY_MS = 24 * 60 * 60 * 1_000;

test('whoever puts the question off is left alone for a week', async () => {
  const phone = newPhone('older account');
  const app = await phone.start(load);
  const { load: read, dismiss } = app.usePhoneLinkPromptStore.getState();
  const isAskedAfter = async (days: number) => {
    const at = String(Date.now() - days * DAY_MS);
    await app.setItemAsync('ovu_phone_link_dismissed_at', at);
    await read();
    return !app.usePhoneLinkPromptStore.getState().dismissed;
  };

  await read();
  expect(app.usePhoneLinkPromptStore.getState().dismissed).toBe(false);
  dismiss();
  expect(app.usePhoneLinkPromptStore.getState().dismissed).toBe(true);
  expect(await isAskedAfter(6)).toBe(false);
  expect(await isAskedAfter(7)).toBe(true);
  // The clock was set back meanwhile.
  expect(await isAskedAfter(-1)).toBe(false);
});
