import { expect, inject, test } from 'vitest';

import { setHidden } from '../notifications/tray';
import { openPhone, picture } from '../phone';
import { lockWith, typePin } from '../security/pin';
import { openPhoneOf, signIn } from '../signUp';
import { button, findByUsername } from '../talk';
import {
  callByVoice,
  getsMore,
  keepClear,
  openCaller,
  openGroup,
  readyToCall,
  received,
  untilItHears,
} from './callers';

test('a locked phone takes part in a group call until its owner leaves, answers another or signs out', async () => {
  const [amal, ziad, { page: omar, phone, username }] = await Promise.all([
    openCaller('Amal Haddad'),
    openCaller('Ziad Khoury'),
    openPhoneOf('Omar Darwish'),
  ]);
  await readyToCall(omar);
  await keepClear(omar);
  await openGroup(amal, omar);
  await findByUsername(ziad, username, 'Omar Darwish');

  await lockWith(omar, '1234');
  await untilItHears(omar, () => omar.reload());
  const lock = omar.getByText('Enter your PIN');
  await lock.waitFor();
  await button(amal, 'Start a group voice call').click();
  await omar.getByTestId('room-invite-accept').click();
  await getsMore(amal, 'sound');
  await picture(omar, 'room-above-lock');
  await button(omar, 'Minimize call').click();
  await omar.getByTestId('pin-key-1').click({ trial: true });
  await button(omar, 'Return to Harbour').last().click();

  // Whoever declines stays, whoever answers is heard by nobody else.
  await callByVoice(ziad);
  await omar.getByTestId('incoming-call-decline').click();
  await ziad.getByTestId('call-end').waitFor({ state: 'detached' });
  await getsMore(amal, 'sound');
  await callByVoice(ziad);
  await omar.getByTestId('incoming-call-accept').click();
  await getsMore(ziad, 'sound');
  await amal.getByText('Waiting for others to join…').waitFor();
  await ziad.getByTestId('call-end').click();
  await lock.waitFor();

  // Anybody may have sent the link: it waits for the PIN.
  await omar.goto(new URL(new URL(amal.url()).pathname, inject('appUrl')).href);
  await lock.waitFor();
  await omar.waitForTimeout(1_000);
  expect(await received(omar)).toEqual([]);
  await typePin(omar, '1234');
  await button(omar, 'Join').click();
  await button(omar, 'Unmute').click();
  await getsMore(amal, 'sound');

  // An account is on one phone at a time.
  const { page: another } = await openPhone();
  await signIn(another, phone);
  await amal.getByText('Waiting for others to join…').waitFor();
});

test('a group call rings on when the lock falls, and leaves what lay below', async () => {
  const [amal, omar] = await Promise.all([
    openCaller('Amal Haddad'),
    openCaller('Omar Darwish'),
  ]);
  await openGroup(amal, omar);
  await lockWith(omar, '1234');
  await omar.clock.install();
  await untilItHears(omar, () =>
    omar.goto(new URL('/settings', omar.url()).href),
  );
  const lock = omar.getByText('Enter your PIN');
  await typePin(omar, '1234');
  await lock.waitFor({ state: 'detached' });

  await setHidden(omar, true);
  await omar.clock.fastForward('00:50');
  await button(amal, 'Start a group voice call').click();
  await omar.getByTestId('room-invite-accept').waitFor();
  await omar.clock.fastForward('00:15');
  await setHidden(omar, false);
  await lock.waitFor();
  await omar.getByTestId('room-invite-accept').last().click();
  await getsMore(amal, 'sound');
  await omar.getByTestId('room-end').click();
  await typePin(omar, '1234');
  await lock.waitFor({ state: 'detached' });
  expect(new URL(omar.url()).pathname).toBe('/settings');
});
