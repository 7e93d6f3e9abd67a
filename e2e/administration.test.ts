import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { signIn as words } from '../src/i18n/en/signIn';
import { done, keepContact, signUp } from '../test/people';
import { answer, callByVoice, getsMore, twoCallers } from './calls/callers';
import { clientOf } from './clientOf';
import { picture, SMALL_PHONE } from './phone';
import { openPhoneOf, signIn } from './signUp';
import { button, choose, seen, write } from './talk';

/** An administrator, who has opened the dashboard. */
async function openDashboard(): Promise<Page> {
  const { page, phone } = await openPhoneOf('Rana Khoury');
  await fetch(`${inject('backendUrl')}/local/admins/${phone.slice(1)}`, {
    method: 'POST',
  });
  await page.goto(new URL('/settings', page.url()).href);
  await button(page, 'Admin dashboard').click();
  return page;
}

/** What is reported of somebody, and what can be done about it. */
const reportOf = (page: Page, username: string) =>
  page
    .locator('div', { hasText: `@${username}` })
    .filter({ has: button(page, 'Ban this account') })
    .last();

async function ban(page: Page, username: string): Promise<void> {
  const report = reportOf(page, username);
  await report.getByRole('button', { name: 'Ban this account' }).click();
  await button(page, 'Ban').click();
  await report.waitFor({ state: 'detached' });
}

test('whoever is reported and banned is out in the middle of a call, and finds no way back', async () => {
  const { amal, omar } = await twoCallers();
  const [amalsAccount, omarsAccount] = [
    await clientOf(amal),
    await clientOf(omar),
  ];
  await keepContact(amalsAccount, omarsAccount);
  await keepContact(omarsAccount, amalsAccount);
  const { data } = await omarsAccount.client.auth.getUser();
  const { username } = await done(
    omarsAccount.client
      .from('profiles')
      .select('username')
      .eq('id', omarsAccount.id)
      .single(),
  );
  await done(
    omarsAccount.client.rpc('post_status', {
      ...{ status: crypto.randomUUID(), kind: 'text' },
      ...{ content: 'Rich in a week', audience: 'everyone' },
    }),
  );
  const statuses = () => done(amalsAccount.client.from('statuses').select());
  expect(await statuses()).toHaveLength(1);

  await write(amal, 'My key is under the stone');
  await omar.getByTestId('chat-row').click();
  await write(omar, 'Send me your money');
  const lie = amal.getByRole('article', { name: 'Send me your money' });
  await choose(lie, 'Report message');
  for (const choice of ['Spam or scam', 'Report only'])
    await button(amal, choice).click();
  await amal.evaluate(() =>
    setTimeout(() => JSON.parse('Nobody may read this')),
  );
  await callByVoice(amal);
  await answer(omar);
  await getsMore(amal, 'sound');

  const rana = await openDashboard();
  await reportOf(rana, username).getByText('Send me your money').waitFor();
  await rana.getByText('SyntaxError').first().waitFor();
  await picture(rana, 'dashboard');
  const all = await rana.evaluate(() => document.body.innerText);
  expect(all).not.toMatch(/under the stone|Nobody may read/);
  await ban(rana, username);

  await omar.getByText(words.signedOut.banned).waitFor();
  await picture(omar, 'banned');
  await amal.getByTestId('call-end').waitFor({ state: 'hidden' });
  expect(await statuses()).toEqual([]);
  await button(omar, 'OK').click();
  await omar.getByRole('dialog').waitFor({ state: 'detached' });
  await signIn(omar, `+${data.user?.phone}`);
  await seen(omar.getByText(words.signedOut.banned)).waitFor();
  await picture(omar, 'banned-again');

  await amal.goto(new URL('/settings/admin', amal.url()).href);
  await amal.getByText('Only administrators may do this.').waitFor();
  await picture(amal, 'dashboard-closed');
});

test('no report is longer than the screen, and no name turns round what is said of it', async () => {
  const [rana, dina, omar] = await Promise.all([
    openDashboard(),
    openPhoneOf('Dina \u202eKhalil'),
    signUp('Omar'),
  ]);
  const { id } = await clientOf(dina.page);
  const text = 'اشتر الآن\n'.repeat(400);
  await done(
    omar.client.from('user_reports').insert({
      ...{ reported_user_id: id, reason: 'spam' },
      ...{ message_text: text, details: text },
    }),
  );
  await rana.reload();
  const report = reportOf(rana, dina.username);
  await report.scrollIntoViewIfNeeded();
  expect((await report.boundingBox())?.height).toBeLessThan(SMALL_PHONE.height);
  await picture(rana, 'dashboard-report');
  await ban(rana, dina.username);
  await rana.getByText('Dina Khalil is banned.').waitFor();
});

test('a refused decision brings what the person is called now', async () => {
  const [rana, dina] = await Promise.all([openDashboard(), signUp('Dina')]);
  const path = `${dina.id}/document-1.jpg`;
  const photo = { contentType: 'image/jpeg' };
  await done(
    dina.client.storage.from('identity-docs').upload(path, 'photo', photo),
  );
  await done(
    dina.client.rpc('submit_identity_verification', {
      ...{ doc_type: 'passport', doc_path: path },
    }),
  );
  await rana.reload();
  const request = rana
    .locator('div', { hasText: `@${dina.username}` })
    .filter({ has: button(rana, 'Accept') })
    .last();
  await request.waitFor();
  const name = { display_name: 'Dina Khalil' };
  await done(dina.client.from('profiles').update(name).eq('id', dina.id));
  await request.getByRole('button', { name: 'Accept' }).click();
  await rana.getByText('Please look again').waitFor();
  await button(rana, 'OK').click();
  await request.getByText('Dina Khalil').waitFor();
  await request.getByRole('button', { name: 'Accept' }).click();
  await request.waitFor({ state: 'detached' });
});
