import { expect, test } from 'vitest';

import { callByVoice, twoCallers } from './calls/callers';
import { clientOf } from './clientOf';
import { pressBack } from './phone';
import { openPhoneOf } from './signUp';
import { button, field, findByUsername, seen, write } from './talk';
import { twoInChat } from './twoInChat';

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

  await omar.getByTestId('chat-row').click();
  await seen(messages('Are you here?')).waitFor();
  await isSaidTo('read').waitFor();

  await field(omar).fill('I am');
  await pressBack(omar);
  await seen(omar.getByTestId('chat-row')).waitFor();
  await isDrawn('Are you here?');
  await omar.getByTestId('chat-row').click();
  await expect.poll(() => field(omar).inputValue()).toBe('I am');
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

  await callByVoice(amal);
  await button(omar, 'Decline with a message').click();
  await omar.getByText('Write your own…').click();
  await write(omar, 'Later');
  await seen(amal.getByText('Later')).first().waitFor();
});
