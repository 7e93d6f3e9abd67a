import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { general } from '../src/i18n/ar/general';
import { messages } from '../src/i18n/ar/messages';
import { settings } from '../src/i18n/ar/settings';
import { done, signUp } from '../test/people';
import { untilItHears } from './calls/callers';
import { clientOf } from './clientOf';
import { openToldPhone, press, setHidden, trayOf } from './notifications/tray';
import { picture } from './phone';
import { openPhoneOf } from './signUp';
import { button, findByUsername, write } from './talk';

const words = settings.verifyScreen;

async function choose(page: Page, slot: string): Promise<void> {
  await page.getByTestId(slot).click();
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    button(page, settings.accountScreen.chooseGallery).click(),
  ]);
  const photo = { name: 'photo.png', mimeType: 'image/png' };
  await chooser.setFiles({ ...photo, buffer: await page.screenshot() });
}

/** Somebody puts the phone down, and takes it up a minute later. */
async function lookAgain(page: Page): Promise<void> {
  await page.evaluate(() => {
    const now = Date.now;
    Date.now = () => now() + 60_000;
  });
  await setHidden(page, true);
  await setHidden(page, false);
}

test('a refused document is sent anew, and others see the badge until another name', async () => {
  const [{ page: amal, username }, { page: omar }, rana] = await Promise.all([
    openToldPhone('Amal Haddad', { language: 'ar' }),
    openPhoneOf('Omar Darwish'),
    signUp('Rana'),
  ]);
  const server = inject('backendUrl');
  await fetch(`${server}/local/admins/${rana.phone}`, { method: 'POST' });
  const { client, id } = await clientOf(amal);
  const decide = async (decision: object) => {
    const requests = await done(rana.client.rpc('admin_list_verifications'));
    const request = requests.find(
      (each: { user_id: string }) => each.user_id === id,
    );
    const values = { request_id: request.id, ...decision };
    await done(rana.client.rpc('review_identity_verification', values));
  };
  await findByUsername(omar, username, 'Amal Haddad');
  await write(omar, 'Hello');
  const badge = omar.getByRole('img', { name: 'Verified', exact: true });

  // No answer doesn't mean that there is no request.
  await amal.route('**/identity_verifications*', (route) => route.abort());
  await amal.goto(new URL('/settings/verify', amal.url()).href);
  await amal.getByText(words.loadFailed).waitFor();
  await picture(amal, 'verify-failed');
  await amal.unroute('**/identity_verifications*');
  await button(amal, 'إعادة المحاولة').click();

  await button(amal, words.docPassport).click();
  await choose(amal, 'verify-document');
  await picture(amal, 'verify-form');
  await button(amal, words.sendForReview).click();
  await amal.getByText(words.reviewing).waitFor();
  await picture(amal, 'verify-pending');
  await decide({ approve: false, reason: 'The document has expired.' });
  await amal.getByText(messages.serverWords.documentExpired).waitFor();
  await picture(amal, 'verify-refused');

  await choose(amal, 'verify-document');
  await choose(amal, 'verify-selfie');
  await button(amal, words.sendForReview).click();
  await amal.getByText(words.reviewing).waitFor();
  await untilItHears(amal, () =>
    amal.goto(new URL('/settings', amal.url()).href),
  );
  await setHidden(amal, true);
  await decide({ approve: true, seen_name: 'Amal Haddad' });
  await expect
    .poll(() => trayOf(amal))
    .toContainEqual([words.verified, words.confirmed]);
  await amal.getByRole('img', { name: general.misc.verified }).waitFor();
  await press(amal, words.confirmed);
  await setHidden(amal, false);
  await amal.getByText(words.verified).waitFor();
  await picture(amal, 'verify-accepted');

  expect(await badge.count()).toBe(0);
  await lookAgain(omar);
  await badge.first().waitFor();
  await picture(omar, 'verify-badge');
  const name = { display_name: 'Wendral Support' };
  await done(client.from('profiles').update(name).eq('id', id));
  await amal.getByText(messages.serverWords.otherName).waitFor();
  // The new name never stands beside the badge, not even where that was just asked for.
  await button(omar, 'View profile').click();
  await omar.getByText('Wendral Support').first().waitFor();
  expect(await badge.count()).toBe(0);
});
