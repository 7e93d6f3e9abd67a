/*
 * Lets two phones press the same NFC button, then follows one side into the contacts and the other
 * through the banner that it meets after going back.
 */
import { test } from 'vitest';

import { picture } from './phone';
import { openPhoneOf } from './signUp';
import { button } from './talk';

test('two phones touch, and each knows whose the other is', async () => {
  const [{ page: amal }, { page: omar }] = await Promise.all([
    openPhoneOf('Amal Haddad'),
    openPhoneOf('Omar Darwish', { dark: true }),
  ]);
  for (const page of [amal, omar])
    await button(page, 'Add by NFC: tap phones together').click();

  await amal.getByText('Omar Darwish').waitFor();
  await omar.getByText('Connected').waitFor();
  await picture(omar, 'nfc-found');
  await button(amal, 'Add contact').click();
  await button(amal, 'In your contacts').waitFor();

  // Whoever leaves the screen is asked on the next one.
  await button(omar, 'Go back').click();
  // A locator looks anew at each use, so this one serves for the banner's coming and for its
  // going.
  const banner = omar.getByText('wants to connect with you');
  await banner.waitFor();
  await picture(omar, 'nfc-banner');
  await button(omar, 'Reject').click();
  await banner.waitFor({ state: 'detached' });
});
