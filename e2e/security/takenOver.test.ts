import { expect, test } from 'vitest';

import { newClient } from '../../test/people';
import { signIn } from '../../test/signIn';
import { openToldPhone, press, setHidden, trayOf } from '../notifications/tray';
import { openPhoneOf, signUp } from '../signUp';
import { button, findByUsername, write } from '../talk';

test('whoever signs up on a phone that lost an account sees nothing of what was tapped there', async () => {
  const [{ page: omar }, { page: phone, username, phone: number }] =
    await Promise.all([
      openPhoneOf('Omar Darwish'),
      openToldPhone('Amal Haddad'),
    ]);
  await findByUsername(omar, username, 'Amal Haddad');
  await write(omar, 'Hello');
  await phone.getByTestId('chat-row').waitFor();
  await phone.getByRole('tab', { name: 'Settings' }).click();
  await button(phone, 'Accounts').click();
  await phone.getByTestId('accounts-add').click();
  await signUp(phone, 'Amal at work');
  await setHidden(phone, true);
  await write(omar, 'For Amal alone');
  await expect
    .poll(() => trayOf(phone))
    .toContainEqual([expect.any(String), 'New message']);

  const elsewhere = newClient();
  await signIn(elsewhere, number);
  await elsewhere.rpc('claim_active_device', {
    p_device_id: crypto.randomUUID(),
    p_device_name: 'Other phone',
    p_platform: 'android',
  });
  await press(phone, 'New message');
  await button(phone, 'OK').click();
  await phone.getByText('Amal at work').waitFor();
  await signUp(phone, 'Sara Nasser');
  expect(new URL(phone.url()).pathname).toBe('/chats');
});
