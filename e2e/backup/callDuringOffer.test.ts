import { expect, inject, test } from 'vitest';

import { done } from '../../test/people';
import { callByVoice, twoCallers } from '../calls/callers';
import { clientOf } from '../clientOf';
import { newPhone } from '../phone';
import { signIn } from '../signUp';
import { button, write } from '../talk';

test('whoever takes a call on a new phone is asked about the backup afterwards', async () => {
  const { amal, omar } = await twoCallers();
  await write(amal, 'Hello');
  await omar.getByText('Hello').click();
  const { client } = await clientOf(amal);
  const { data } = await client.auth.getUser();
  await amal.goto(`${inject('appUrl')}/settings/backup`);
  await amal.getByTestId('back-up').click();
  await amal.getByText('Backed up.').waitFor();

  const { page } = await newPhone();
  await page.goto(inject('appUrl'));
  await signIn(page, `+${data.user?.phone}`);
  const offer = page.getByTestId('skip-restore');
  await offer.waitFor();
  await callByVoice(omar);
  const { client: caller } = await clientOf(omar);
  const calls = () =>
    done(caller.from('call_invitations').select('conversation_id'));
  await expect.poll(calls).toHaveLength(1);
  const [call] = await calls();
  const chat = call?.conversation_id;
  // As the phone's own notification does.
  await page.goto(`${inject('appUrl')}/call-action?conversationId=${chat}`);
  await button(page, 'Decline').click();
  await offer.waitFor();
});
