import { expect, test, vi } from 'vitest';

import { newPhone, type Phone } from '../../test/phone';
import { codeTextedTo, newNumber } from '../../test/signIn';

async function start(phone: Phone) {
  const app = await phone.start(async () => ({
    ...(await import('./boot')),
    ...(await import('./accountLifecycle')),
    ...(await import('./startupStore')),
    ...(await import('../features/auth/phoneCode')),
    ...(await import('../features/backup/backupService')),
    ...(await import('../features/backup/restoreOffer')),
    ...(await import('../features/backup/restoreOfferStore')),
    ...(await import('../services/supabase')),
  }));
  await app.boot();
  app.followAccount();
  return {
    ...app,
    offer: () => app.useRestoreOfferStore.getState(),
    async signIn(number: string) {
      await app.sendPhoneCode(number);
      await app.verifyPhoneCode(number, await codeTextedTo(number));
      const preparedFor = () => app.useStartupStore.getState().preparedFor;
      return vi.waitUntil(preparedFor);
    },
  };
}

test('a backup is offered until it is answered, and nobody waits for the look', async () => {
  const number = newNumber();
  const lost = newPhone('lost');
  const old = await start(lost);
  const userId = await old.signIn(number);
  // A new account has none, and learns so once.
  await vi.waitFor(() => expect(old.offer().status).toBe('none'));
  expect(await old.isRestoreOfferPending()).toBe(false);
  const earlier = await old.uploadEncryptedBackup(null);
  const newest = await old.uploadEncryptedBackup('the harbour at night');
  const made = `${userId}/2099-01-01T00-00-00-000Z.auto.ovuwbackup`;
  const contentType = 'application/octet-stream';
  const bucket = old.supabase.storage.from('encrypted-backups');
  expect((await bucket.upload(made, 'x', { contentType })).error).toBeNull();
  lost.end();

  const requests: string[] = [];
  const phone = newPhone('new');
  phone.setFate((url) => {
    requests.push(url);
    return 'arrives';
  });
  const asked = (what: string) => requests.some((url) => url.includes(what));
  const answers = phone.holdAnswers(/object\/list/);
  const hasty = await start(phone);
  await hasty.signIn(number);
  expect(hasty.offer().status).toBe('unknown');
  await vi.waitFor(() => expect(hasty.offer().status).toBe('none'), 20_000);
  expect(hasty.offer().unresolved).toBe(true);
  answers.release();
  await vi.waitFor(() => expect(hasty.offer().status).toBe('pending'));
  phone.end();

  requests.length = 0;
  const app = await start(phone);
  await vi.waitFor(() => expect(app.offer().status).toBe('pending'));
  expect(app.offer().backup?.path).toBe(newest.path);
  expect(app.offerEarlierBackup()).toBe(true);
  expect(app.offer().backup?.path).toBe(earlier.path);
  expect(app.offerEarlierBackup()).toBe(false);
  expect(asked('list_read_marks')).toBe(false);
  await app.answerRestoreOffer();
  app.offer().decided();
  await vi.waitFor(() => expect(asked('list_read_marks')).toBe(true));
  phone.end();

  requests.length = 0;
  const next = await start(phone);
  expect(next.offer().status).toBe('none');
  await vi.waitFor(() => expect(asked('list_read_marks')).toBe(true));
  expect(asked('object/list/encrypted-backups')).toBe(false);
  phone.end();
});
