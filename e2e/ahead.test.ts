import { expect, test } from 'vitest';

import { pressBack } from './phone';
import { field, seen, write } from './talk';
import { twoInChat } from './twoInChat';

test('a chat that is drawn before it is opened shows what came since, and tells nobody that it was read', async () => {
  const { amal, omar } = await twoInChat();
  const messages = (text: string) =>
    omar.getByTestId('message').filter({ hasText: text });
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
