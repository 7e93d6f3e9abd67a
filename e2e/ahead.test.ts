import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { callByVoice, twoCallers } from './calls/callers';
import { clientOf } from './clientOf';
import { pressBack } from './phone';
import { openPhoneOf } from './signUp';
import { button, field, findByUsername, seen, write } from './talk';
import { twoInChat } from './twoInChat';

/** Opens the first chat and stops where it is shown, and not yet opened. */
async function beginToOpenChat(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const { requestAnimationFrame } = window;
    const held: FrameRequestCallback[] = [];
    window.requestAnimationFrame = (callback) => held.push(callback);
    document.addEventListener('go on', () => {
      window.requestAnimationFrame = requestAnimationFrame;
      held.forEach((callback) => requestAnimationFrame(callback));
    });
  });
  await page.getByTestId('chat-row').first().click();
  await field(page).waitFor();
  return () =>
    page.evaluate(() => void document.dispatchEvent(new Event('go on')));
}

test('a chat that is drawn before it is opened shows what came since, and tells nobody that it was read', async () => {
  const { amal, omar } = await twoInChat();
  const messages = (text: string) =>
    omar.locator('[data-testid=message]').filter({ hasText: text });
  const isDrawn = (text: string) =>
    messages(text).waitFor({ state: 'attached' });
  const isSaidTo = (how: string) =>
    amal.getByRole('article', { name: new RegExp(`here.*, ${how}$`, 'i') });

  await write(amal, 'Hello');
  await isDrawn('Hello');
  await write(amal, 'Are you here?');
  await isDrawn('Are you here?');
  await isSaidTo('delivered').waitFor();
  expect(await seen(messages('')).count()).toBe(0);

  const goOn = await beginToOpenChat(omar);
  await write(amal, 'Hurry');
  await amal
    .getByRole('article', { name: /^.*Hurry.*, (delivered|read)$/i })
    .waitFor();
  await goOn();
  await omar.waitForURL(/conversation/);
  expect(await field(omar).count()).toBe(1);
  await seen(messages('Hurry')).waitFor();
  await isSaidTo('read').waitFor();

  await field(omar).fill('I am');
  await field(omar).evaluate((left) => (left.id = 'left'));
  await pressBack(omar);
  await omar.waitForFunction(
    () =>
      document.querySelector<HTMLTextAreaElement>('textarea:not(#left)')
        ?.value === 'I am',
  );
  const open = await beginToOpenChat(omar);
  expect(await field(omar).inputValue()).toBe('I am');
  const isOffered = await omar
    .getByText('✨ Suggest replies')
    .evaluate((offer) => offer.checkVisibility({ checkOpacity: true }));
  expect(isOffered).toBe(false);
  await open();
  await omar.waitForURL(/conversation/);
  expect(await field(omar).inputValue()).toBe('I am');
});

test('whoever writes instead of answering a call is in the chat with the caller', async () => {
  const [{ amal, omar }, { page: lina }] = await Promise.all([
    twoCallers(),
    openPhoneOf('Lina Khoury'),
  ]);
  await write(amal, 'Hello');
  const { client, id } = await clientOf(omar);
  const { data } = await client
    .from('profiles')
    .select('username')
    .eq('id', id);
  await findByUsername(lina, String(data?.[0]?.username), 'Omar Darwish');
  await write(lina, 'The newest');
  const newest = omar
    .locator('[data-testid=message]')
    .filter({ hasText: 'The newest' });
  await newest.waitFor({ state: 'attached' });

  const goOn = await beginToOpenChat(omar);
  await callByVoice(amal);
  await button(omar, 'Decline with a message').waitFor();
  await goOn();
  await button(omar, 'Decline with a message').click();
  await omar.getByText('Write your own…').click();
  await write(omar, 'Later');
  await seen(amal.getByText('Later')).first().waitFor();
});
