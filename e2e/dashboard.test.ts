import { expect, inject, test } from 'vitest';

import { done, keepContact } from '../test/people';
import { shareStatus } from '../test/shareStatus';
import { answer, callByVoice, getsMore, twoCallers } from './calls/callers';
import { clientOf } from './clientOf';
import { picture } from './phone';
import { openPhoneOf, signIn } from './signUp';
import { button, choose, seen, write } from './talk';

test('administrators read what is reported, and whoever they ban is out in the middle of a call', async () => {
  const [{ amal, omar }, { page: rana, phone }] = await Promise.all([
    twoCallers(),
    openPhoneOf('Rana Saleh'),
  ]);
  await fetch(`${inject('backendUrl')}/local/admins/${phone.slice(1)}`, {
    method: 'POST',
  });
  const said = (text: string) => amal.getByRole('article', { name: text });
  await write(amal, 'My key is under the stone');
  await omar.getByTestId('chat-row').click();
  await write(omar, 'Send me your money');
  await choose(said('Send me your money'), 'Report message');
  for (const choice of ['Spam or scam', 'Report only'])
    await button(amal, choice).click();
  await amal.evaluate(() =>
    setTimeout(() => JSON.parse('Nobody may read this')),
  );
  const [amalsAccount, omarsAccount] = await Promise.all(
    [amal, omar].map(clientOf),
  );
  await keepContact(amalsAccount!, omarsAccount!);
  await keepContact(omarsAccount!, amalsAccount!);
  const { client, id } = omarsAccount!;
  const {
    data: { user },
  } = await client.auth.getUser();
  await shareStatus(
    { id, client, phone: '', username: '' },
    { kind: 'text', content: 'Rich in a week' },
  );
  const statuses = () => done(amalsAccount!.client.from('statuses').select());
  expect(await statuses()).toHaveLength(1);

  await callByVoice(amal);
  await answer(omar);
  await getsMore(amal, 'sound');

  await rana.goto(new URL('/settings', rana.url()).href);
  await button(rana, 'Admin dashboard').click();
  await rana.getByText('Send me your money').waitFor();
  await rana.getByText('SyntaxError').first().waitFor();
  await picture(rana, 'dashboard');
  const page = await rana.evaluate(() => document.body.innerText);
  expect(page).not.toMatch(/under the stone|Nobody may read/);
  await button(rana, 'Ban this account').click();
  await picture(rana, 'dashboard-ban');
  await button(rana, 'Ban').click();
  await rana.getByText('Send me your money').waitFor({ state: 'detached' });

  await omar.getByText('Your account has been banned.').waitFor();
  await picture(omar, 'banned');
  await amal.getByTestId('call-end').waitFor({ state: 'hidden' });
  expect(await statuses()).toEqual([]);
  await button(omar, 'OK').click();
  await omar.getByRole('dialog').waitFor({ state: 'detached' });
  await signIn(omar, `+${user?.phone}`);
  await seen(omar.getByText('Your account has been banned.')).waitFor();
  await picture(omar, 'banned-again');

  await amal.goto(new URL('/settings/admin', amal.url()).href);
  await amal.getByText('Only administrators may do this.').waitFor();
  await picture(amal, 'dashboard-closed');
});
