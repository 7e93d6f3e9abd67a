import { expect, inject, test } from 'vitest';

import { clientOf } from '../clientOf';
import { picture } from '../phone';
import { button, choose, readsAfter, seen } from '../talk';
import {
  answer,
  callByVoice,
  getsMore,
  keepClear,
  readyToCall,
  twoCallers,
} from './callers';

test('a call missed while away stands once everywhere, and the list returns it, but names nobody of a locked chat', async () => {
  const { amal, omar: closed } = await twoCallers();
  const phone = closed.context();
  await closed.close();

  const { client } = await clientOf(amal);
  const invitations = async () => {
    const { data } = await client.from('call_invitations').select('id');
    return data?.length;
  };
  await callByVoice(amal);
  await expect.poll(invitations).toBe(1);
  await button(amal, 'End').click();
  await seen(amal.getByText('Voice call · No answer')).waitFor();

  const omar = await phone.newPage();
  await omar.goto(inject('appUrl'));
  await readyToCall(omar);
  const tab = omar.getByRole('tab', { name: 'Calls' });
  const badge = tab.getByText('1', { exact: true });
  await badge.waitFor();
  await tab.click();
  const calls = omar.getByTestId('call-row');
  await calls.waitFor();
  expect(await calls.count()).toBe(1);
  await omar.getByText('Missed call', { exact: true }).waitFor();
  await badge.waitFor({ state: 'detached' });

  await omar.getByText('notifications are off').waitFor();
  await phone.grantPermissions(['notifications', 'microphone', 'camera']);
  await omar.getByText('Fix').click();
  await omar.getByText('notifications are off').waitFor({ state: 'detached' });

  await calls.click();
  await seen(omar.getByText('Missed voice call')).waitFor();
  await button(omar, 'Go back').click();

  await keepClear(omar);
  await button(omar, 'Call Amal Haddad').click();
  await answer(amal);
  await Promise.all([getsMore(omar, 'sound'), getsMore(amal, 'sound')]);
  await button(amal, 'End').click();
  await omar.getByText(/^Outgoing/).waitFor();
  expect(await calls.count()).toBe(2);

  await omar.getByRole('tab', { name: 'Chats' }).click();
  await choose(seen(omar.getByTestId('chat-row')), 'Lock chat');
  await readsAfter(omar, 'Chat locked', () => button(omar, 'Confirm').click());
  await omar.reload();
  await tab.click();
  const nameless = omar.getByRole('button', { name: /^Locked chats, / });
  await nameless.nth(1).waitFor();
  await picture(omar, 'locked-calls');
  expect(await seen(omar.getByText('Amal')).count()).toBe(0);
  await nameless.first().click();
  await button(omar, 'Confirm').click();
  await button(omar, 'Go back').click();
  await seen(omar.getByText('Amal')).first().waitFor();
});
