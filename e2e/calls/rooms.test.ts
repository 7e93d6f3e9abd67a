import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { calls } from '../../src/i18n/ar/calls';
import { general } from '../../src/i18n/ar/general';
import { keepContact } from '../../test/people';
import { clientOf } from '../clientOf';
import { openToldPhone, press, setHidden, trayOf } from '../notifications/tray';
import { picture } from '../phone';
import { button, clipboardOf, readsAfter, seen, write } from '../talk';
import {
  getsMore,
  lineOf,
  openCaller,
  openGroup,
  readyToCall,
  received,
  untilItHears,
} from './callers';

const [amal, omar, ziad, { page: dana }, { page: lina }] = await Promise.all([
  openCaller('Amal Haddad'),
  openCaller('Omar Darwish'),
  openCaller('Ziad Khoury'),
  openToldPhone('Dana Aziz'),
  openToldPhone('Lina Nasser', { size: { width: 1100, height: 700 } }),
]);
await Promise.all([dana, lina].map(readyToCall));
await lina.evaluate(() => localStorage.setItem('secure:ovu_language', 'ar'));
await untilItHears(lina, () => lina.reload());

const accept = (page: Page) => page.getByTestId('room-invite-accept').click();
const endCall = (page: Page) => button(page, 'End call').click();
const says = (page: Page, text: string) => seen(page.getByText(text)).waitFor();

/** Each of them hears all the others, by one connection each. */
const hearEachOther = (...pages: Page[]) =>
  Promise.all(pages.map((page) => getsMore(page, 'sound', pages.length - 1)));

await openGroup(amal, omar, dana, lina);
await keepContact(await clientOf(omar), await clientOf(ziad));

test('a group sees and hears each other, whoever comes late, is added or too many', async () => {
  await setHidden(dana, true);
  await button(amal, 'Start a group video call').click();
  await lina.getByTestId('room-invite-decline').click();
  await accept(omar);
  // More cameras at once are too many for one machine.
  for (const page of [amal, omar]) await getsMore(page, 'frames');
  await picture(amal, 'room-of-two');
  for (const page of [amal, omar])
    await button(page, 'Turn camera off').click();

  const rings = 'Amal Haddad started a group video call';
  await expect.poll(() => trayOf(dana)).toEqual([['Harbour', rings]]);
  await press(dana, rings);
  await setHidden(dana, false);
  await button(dana, 'Turn camera off').click();
  await hearEachOther(amal, omar, dana);

  await button(omar, 'Add someone to the call').click();
  await button(omar, 'Add Ziad Khoury to the call').click();
  await omar.keyboard.press('Escape');
  await accept(ziad);
  await button(ziad, 'Turn camera off').click();
  await hearEachOther(amal, omar, dana, ziad);
  await button(ziad, 'Mute').click();
  await button(ziad, 'Raise hand').click();
  for (const page of [amal, omar, dana]) {
    await seen(page.getByLabel('Muted')).waitFor();
    await says(page, '✋ Ziad Khoury');
  }
  await picture(amal, 'room-of-four');

  await lina.goto(amal.url());
  await readsAfter(lina, calls.room.full.replace('{{max}}', '4'), () =>
    button(lina, general.sheets.join).click(),
  );
  for (const page of [amal, omar, dana, ziad]) await endCall(page);
});

test('a group talks on while people read, lose the network, leave and return', async () => {
  const setLine = await lineOf(omar);
  await button(amal, 'Start a group voice call').click();
  for (const page of [omar, dana]) await accept(page);
  await hearEachOther(amal, omar, dana);

  await button(dana, 'Minimize call').click();
  await dana.getByText('Harbour').first().click();
  await write(dana, 'Which boat?');
  await hearEachOther(amal, omar, dana);
  await dana.reload();
  await hearEachOther(amal, omar, dana);
  await button(dana, 'Return to Harbour').click();

  await setLine({ offline: true });
  await new Promise((resolve) => setTimeout(resolve, 10_000));
  await says(dana, 'Reconnecting…');
  await picture(dana, 'room-one-lost');
  await setLine();
  await hearEachOther(amal, omar, dana);

  await omar.reload();
  await hearEachOther(amal, omar, dana);

  await endCall(amal);
  await hearEachOther(omar, dana);
  // Whoever missed the ring, or comes back, finds the same call.
  await button(amal, 'Start a group voice call').click();
  await hearEachOther(amal, omar, dana);
});

test('a stranger who comes by the link is neither heard nor seen until they want to be', async () => {
  await amal.goto(inject('appUrl'));
  await amal.getByRole('tab', { name: 'Calls' }).click();
  await amal.getByTestId('create-call-link').click();
  await button(amal, 'Share call link').click();
  await expect.poll(() => clipboardOf(amal)).toContain('room/');
  const shared = await clipboardOf(amal);
  const [path = ''] = /room\/.*/.exec(shared) ?? [];
  await ziad.goto(new URL(path, inject('appUrl')).href);
  // Any page may have led there.
  await button(ziad, 'Join').waitFor();
  await picture(ziad, 'room-by-link');
  await says(amal, 'Waiting for others to join…');
  await button(ziad, 'Join').click();
  await getsMore(ziad, 'sound');
  await getsMore(ziad, 'frames');
  await seen(amal.getByLabel('Muted')).waitFor();
  const silent = { sound: 0, frames: 0 };
  // By any connection: a busy machine may have needed a second one.
  const allSilent = async () => {
    const connections = await received(amal);
    expect(connections).toEqual(connections.map(() => silent));
  };
  await allSilent();
  // Loading the page anew says nothing more, either.
  await ziad.reload();
  await getsMore(ziad, 'sound');
  await allSilent();
  await button(ziad, 'Unmute').click();
  await getsMore(amal, 'sound');
  await button(ziad, 'Turn camera on').click();
  await getsMore(amal, 'frames');

  // How it was before the page was loaded anew counts for that one time.
  const { pathname } = new URL(ziad.url());
  await ziad.reload();
  await getsMore(amal, 'sound');
  await endCall(ziad);
  await button(ziad, 'End call').waitFor({ state: 'detached' });
  await ziad.evaluate((address) => {
    history.pushState(null, '', address);
    dispatchEvent(new PopStateEvent('popstate'));
  }, pathname);
  await button(ziad, 'Join').click();
  await getsMore(ziad, 'sound');
  expect((await received(amal)).at(-1)).toEqual(silent);

  await button(amal, 'Minimize call').click();
  await amal.getByRole('tab', { name: 'Settings' }).click();
  await amal.getByTestId('settings-sign-out').click();
  await button(amal, 'Sign Out').last().click();
  await says(ziad, 'Waiting for others to join…');
});

test('whoever has left the screen of a call reads that it could not be joined', async () => {
  await omar.goto(inject('appUrl'));
  await omar.getByText('Harbour').click();
  await omar.evaluate(() => {
    const refusal = new Promise<never>((_resolve, reject) =>
      document.addEventListener('refuse', () =>
        reject(new DOMException('', 'NotFoundError')),
      ),
    );
    navigator.mediaDevices.getUserMedia = () => refusal;
  });
  await button(omar, 'Start a group voice call').click();
  await button(omar, 'Minimize call').click();
  await button(omar, 'Start a group voice call').waitFor();
  await readsAfter(omar, 'Could not open the microphone', () =>
    omar.evaluate(() => document.dispatchEvent(new Event('refuse'))),
  );
});
