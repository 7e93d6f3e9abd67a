import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { chats } from '../../src/i18n/ar/chats';
import { setHidden } from '../notifications/tray';
import { picture } from '../phone';
import { button, choose, readsAfter, write } from '../talk';
import { twoInChat } from '../twoInChat';
import { lockWith, typePin } from './pin';

/** Another page lies before it for so long. */
async function leaveFor(
  page: Page,
  time: string,
  meanwhile?: () => Promise<void>,
): Promise<void> {
  await setHidden(page, true);
  await page.clock.fastForward(time);
  await meanwhile?.();
  await setHidden(page, false);
}

/** What a finger or the keyboard reaches, beside the pad. */
const reachable = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const pad = document
      .querySelector('[data-testid=pin-key-1]')
      ?.closest('[aria-modal=true]');
    const focused = document.activeElement;
    const found = focused === document.body ? [] : [focused];
    for (let x = 5; x < innerWidth; x += 25)
      for (let y = 5; y < innerHeight; y += 25)
        found.push(document.elementFromPoint(x, y));
    return found
      .filter((element) => !pad?.contains(element))
      .map((element) => element?.outerHTML.slice(0, 200) ?? 'nothing');
  });

test('whoever finds the page after a minute finds a PIN pad and nothing else', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, 'Hello');
  await omar.getByTestId('chat-row').click();
  const chat = amal.url();
  await lockWith(amal, '1234');
  await amal.clock.install();
  await amal.goto(chat);
  await typePin(amal, '1234');
  await choose(amal.getByRole('article', { name: /: Hello, / }), 'Edit');
  const draft = amal.getByLabel('Edited message');
  await draft.fill('Hello my');
  const title = amal.getByText('Enter your PIN');
  const message = (state: string) =>
    omar.getByRole('article', {
      name: new RegExp(`: Are you there, .*${state}$`),
    });

  await leaveFor(amal, '00:50');
  expect(await title.count()).toBe(0);
  await leaveFor(amal, '01:00', () => write(omar, 'Are you there'));
  await title.waitFor();
  await picture(amal, 'lock');
  for (const key of ['Escape', 'Enter', ...Array<string>(20).fill('Tab')]) {
    expect(await reachable(amal)).toEqual([]);
    await amal.keyboard.press(key);
  }
  await message('Delivered').waitFor();
  await typePin(amal, '1234');
  await title.waitFor({ state: 'detached' });
  await message('Read').waitFor();
  // As it was left, and ready to go on.
  expect(await draft.inputValue()).toBe('Hello my');
  await amal.keyboard.type(' dear');
  await button(amal, 'Save').click();
  await omar.getByText('Hello my dear').first().waitFor();

  await amal.reload();
  await title.waitFor();
  const pause = amal.getByText(/^Too many wrong PINs. Try again in \d:\d\d.$/);
  async function typeWrongPins() {
    for (let count = 0; count < 5; count += 1) {
      expect(await pause.count()).toBe(0);
      await amal.keyboard.type('9876');
      await amal.getByText('0 of 4 digits').waitFor();
    }
    await pause.waitFor();
  }
  const sitOut = async (time: string) => {
    await amal.clock.fastForward(time);
    await pause.waitFor({ state: 'detached' });
  };
  await typeWrongPins();
  await sitOut('00:30');
  await typeWrongPins();
  await picture(amal, 'lock-paused');
  await amal.reload();
  await pause.waitFor();
  await amal.keyboard.type('1234');

  await amal.context().setOffline(true);
  await amal.getByTestId('app-lock-forgot').click();
  await readsAfter(amal, 'Could not sign out.', () =>
    button(amal, 'Sign out').click(),
  );
  await picture(amal, 'lock-forgotten');
  await button(amal, 'Cancel').click();
  expect(await reachable(amal)).toEqual([]);
  await amal.context().setOffline(false);

  await sitOut('01:00');
  await amal.keyboard.type('1234');
  await title.waitFor({ state: 'detached' });
  await button(amal, 'Attach a file').waitFor();

  // A chat with a lock of its own has to wait with its question.
  await amal.goto(new URL('/chats', chat).href);
  await typePin(amal, '1234');
  await choose(amal.getByTestId('chat-row'), 'Lock chat');
  await button(amal, 'Confirm').click();
  await amal.getByTestId('chat-row').waitFor({ state: 'detached' });
  await amal.goto(chat);
  await typePin(amal, '1234');
  await button(amal, 'Confirm').click();
  await button(amal, 'Attach a file').waitFor();

  // On a computer, in Arabic, where the keys stand as on every phone.
  await amal.setViewportSize({ width: 1280, height: 800 });
  await amal.evaluate(() => localStorage.setItem('secure:ovu_language', 'ar'));
  await amal.reload();
  const arabic = amal.getByText(chats.lock.enterTitle);
  await arabic.waitFor();
  await picture(amal, 'lock-arabic');
  const xOf = async (key: string) =>
    (await amal.getByTestId(`pin-key-${key}`).boundingBox())?.x;
  expect(await xOf('1')).toBeLessThan((await xOf('3')) ?? 0);
  expect(await reachable(amal)).toEqual([]);
  await amal.keyboard.type('129');
  await amal.keyboard.press('Backspace');
  await amal.keyboard.type('34');
  await arabic.waitFor({ state: 'detached' });
  await button(amal, 'تأكيد').waitFor();
});
