import { test } from 'vitest';

import { keepContact } from '../../test/people';
import { clientOf } from '../clientOf';
import { button, readsAfter } from '../talk';
import { getsMore, openCaller } from './callers';

test('whoever is added to a group call rings once the server knows, until they answer', async () => {
  const [amal, omar] = await Promise.all([
    openCaller('Amal Haddad'),
    openCaller('Omar Darwish'),
  ]);
  await keepContact(await clientOf(amal), await clientOf(omar));
  await amal.getByRole('tab', { name: 'Calls' }).click();
  await amal.getByTestId('create-call-link').click();
  await button(amal, 'Add someone to the call').click();

  const add = button(amal, 'Add Omar Darwish to the call');
  const request = '**/invite_to_call_room';
  await amal.route(request, (route) => route.abort());
  await readsAfter(amal, 'Could not reach the server.', () => add.click());
  await amal.unroute(request);
  await add.click();

  const accept = omar.getByTestId('room-invite-accept');
  await accept.waitFor();
  await omar.goBack();
  await button(omar, 'Amal Haddad is calling. Tap to answer').click();
  await accept.click();
  await amal.getByText('In call').waitFor();
  await getsMore(omar, 'sound');
});
