import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';

import { calls } from '../../src/i18n/ar/calls';
import { chats } from '../../src/i18n/ar/chats';
import {
  openToldPhone,
  press,
  pressButton,
  setHidden,
  trayOf,
} from '../notifications/tray';
import { picture } from '../phone';
import { lockWith, typePin } from '../security/pin';
import { signUp } from '../signUp';
import { button, findByUsername, readsAfter, seen, write } from '../talk';
import { offerFiles } from '../twoInChat';
import {
  answer,
  callByVoice,
  getsMore,
  keepClear,
  openCaller,
} from './callers';

/** Amal with the open chat, and Omar, who gets notifications. */
async function callerAndCalled() {
  const [amal, { page: omar, username }] = await Promise.all([
    openCaller('Amal Haddad'),
    openToldPhone('Omar Darwish'),
  ]);
  await Promise.all([amal, omar].map(keepClear));
  await findByUsername(amal, username, 'Omar Darwish');
  return { amal, omar };
}

const isOver = (page: Page) =>
  page.getByTestId('call-end').waitFor({ state: 'detached' });

test('whoever is elsewhere answers or declines in the notification, in each account', async () => {
  const { amal, omar } = await callerAndCalled();
  const tray = expect.poll(() => trayOf(omar));
  const rings = 'Incoming voice call';
  const buttons = ['Answer', 'Decline'];

  await setHidden(omar, true);
  await callByVoice(amal);
  await tray.toEqual([['Amal Haddad', rings, ...buttons]]);
  await readsAfter(amal, 'Omar Darwish declined the call', () =>
    pressButton(omar, rings, 'call_decline'),
  );
  await isOver(amal);
  await tray.toEqual([]);

  await callByVoice(amal);
  await tray.toEqual([['Amal Haddad', rings, ...buttons]]);
  await amal.getByTestId('call-end').click();
  await tray.toEqual([
    ['Missed call from Amal Haddad', 'Tap to view your calls.'],
  ]);
  await isOver(amal);
  await setHidden(omar, false);

  // In the middle of something that would be lost.
  await omar.getByTestId('chat-row').click();
  const buffer = await omar.screenshot({ type: 'jpeg' });
  await offerFiles(omar, { name: 'a.jpg', mimeType: 'image/jpeg', buffer });
  await button(omar, 'Photo').click();
  await button(omar, 'Draw').waitFor();
  await callByVoice(amal);
  await omar.getByTestId('incoming-call-decline').click();
  await isOver(amal);
  await button(omar, 'Draw').click();
  await omar.goto(inject('appUrl'));

  await omar.getByRole('tab', { name: 'Settings' }).click();
  await button(omar, 'Accounts').click();
  await omar.getByTestId('accounts-add').click();
  await signUp(omar, 'Omar at work');
  await setHidden(omar, true);
  await callByVoice(amal);
  await tray.toEqual([['Amal Haddad · Omar Darwish', rings, ...buttons]]);
  await pressButton(omar, rings, 'call_answer');
  await omar.getByText('End-to-end encrypted').waitFor();
  await getsMore(amal, 'sound');
  await omar.getByTestId('call-end').click();
  await isOver(amal);
});

test('whoever leaves during a call comes back to it, and no photo that opens once lies beneath', async () => {
  const { amal, omar } = await callerAndCalled();
  const buffer = await amal.screenshot({ type: 'jpeg' });
  await offerFiles(amal, { name: 'a.jpg', mimeType: 'image/jpeg', buffer });
  await button(amal, 'Photo').click();
  await amal.getByRole('switch', { name: 'View once' }).click();
  await button(amal, 'Send photo to Omar Darwish').click();
  await omar.getByTestId('chat-row').click();
  await omar.getByText('Tap to view once').click();
  await omar.getByRole('img', { name: 'Photo' }).waitFor();

  await callByVoice(amal);
  await answer(omar);
  const end = omar.getByTestId('call-end');
  await end.waitFor();
  await setHidden(omar, true);
  await setHidden(omar, false);
  await end.click();
  await button(omar, 'Photo, Opened').waitFor();
});

test('a missed call leads to all calls, whatever was in front', async () => {
  const { amal, omar } = await callerAndCalled();
  const missed = 'Tap to view your calls.';
  const shows = (text: string) =>
    expect.poll(async () => (await trayOf(omar)).flat()).toContain(text);
  async function miss(): Promise<void> {
    await setHidden(omar, true);
    await callByVoice(amal);
    await shows('Incoming voice call');
    await amal.getByTestId('call-end').click();
    await shows(missed);
    await isOver(amal);
  }
  const calls = (page: Page) => seen(page.getByTestId('call-row').first());

  await write(amal, 'Call me');
  await omar.getByTestId('chat-row').click({ button: 'right' });
  await button(omar, 'Pin chat').waitFor();
  await miss();
  await press(omar, missed);
  await setHidden(omar, false);
  // Nothing that was open there lies over them.
  await calls(omar).click({ trial: true });

  await omar.getByRole('tab', { name: 'Chats' }).click();
  await omar.keyboard.press('Escape');
  await omar.getByTestId('chat-row').click();
  await miss();
  await press(omar, missed);
  await setHidden(omar, false);
  await calls(omar).waitFor();

  await miss();
  await omar.close();
  await press(omar, missed);
  const reopened = await omar.context().newPage();
  await reopened.goto(inject('appUrl'));
  await calls(reopened).waitFor();
});

test('a locked application lets people talk, and opens nothing', async () => {
  const { amal, omar } = await callerAndCalled();
  await lockWith(omar, '1234');
  await omar.evaluate(() => localStorage.setItem('secure:ovu_language', 'ar'));
  await omar.reload();
  const lock = omar.getByText(chats.lock.enterTitle);
  await lock.waitFor();

  await callByVoice(amal);
  await button(omar, calls.call.declineWithMessage).click();
  await picture(omar, 'call-above-lock');
  await button(omar, 'إلغاء').click();
  await omar.getByTestId('incoming-call-accept').click();
  await getsMore(amal, 'sound');
  await button(omar, calls.call.message).click();
  await omar.getByTestId('pin-key-1').click({ trial: true });
  expect(await omar.getByTestId('call-end').count()).toBe(0);

  // What the other one asks meanwhile can be answered without the PIN.
  await button(amal, 'Video').click();
  const back = calls.call.returnToCallWith.replace('{{name}}', 'Amal Haddad');
  await button(omar, back).last().click();
  await readsAfter(amal, 'The other person stayed on voice.', () =>
    button(omar, calls.call.stayVoice).click(),
  );
  await button(omar, calls.call.message).click();

  // The chat waits below, and the call goes on.
  await typePin(omar, '1234');
  await lock.waitFor({ state: 'detached' });
  await omar.getByText('Amal Haddad').first().waitFor();
  await getsMore(amal, 'sound');
  await amal.getByTestId('call-end').click();
  await isOver(amal);

  // Any page can offer this link: it shows who calls, and answers nobody.
  const [conversationId = ''] = new URL(amal.url()).pathname
    .split('/')
    .slice(-1);
  await callByVoice(amal);
  await amal.getByText('Ringing…').waitFor();
  const link = new URL('/call-action', inject('appUrl'));
  link.search = String(
    new URLSearchParams({ action: 'answer', conversationId }),
  );
  await omar.goto(link.href);
  const accept = omar.getByTestId('incoming-call-accept');
  const shown = await accept.elementHandle();
  // What lies behind goes home meanwhile, and takes no press away.
  await omar.waitForURL('**/chats');
  await shown?.click();
  await getsMore(amal, 'sound');
  await omar.getByTestId('call-end').click();
  await lock.waitFor();
  await typePin(omar, '1234');
  await omar.getByTestId('chat-row').waitFor();
});
