import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { picture, touch } from './phone';
import { button, choose, clipboardOf, field, readsAfter, write } from './talk';
import { twoInChat } from './twoInChat';

const OFFER = '✨ Suggest replies';
const SUMMARISE = 'Summarise this chat with Wendral Assistant';

/** Answers for the assistant. Returns what it was asked, as the person's phone put it. */
async function answerFor(page: Page) {
  const asked: { mode: string; lines?: string[]; text?: string }[] = [];
  await page.route(/functions\/v1\/ai-assistant/, (route, request) => {
    if (request.method() !== 'POST') return route.fallback();
    const question = request.postDataJSON();
    asked.push(question);
    return route.fulfill({
      headers: { 'access-control-allow-origin': '*' },
      json: {
        reply:
          question.mode === 'summarize'
            ? '**Amal** asks:\n- عن موعد العشاء\n- about bread'
            : 'When do we eat?',
        replies: ['At eight', 'I will ask'],
      },
    });
  });
  return asked;
}

test('the assistant sums up, translates and suggests once the person has agreed', async () => {
  const { amal, omar } = await twoInChat();
  const asked = await answerFor(omar);
  await write(amal, 'Bring bread');
  await write(amal, 'متى نأكل؟');
  await omar.getByTestId('chat-row').click();
  const question = omar.getByRole('article', { name: /متى نأكل/ });
  await question.waitFor();

  await button(omar, SUMMARISE).click();
  await button(omar, 'Not now').click();
  await omar.getByText('Nothing was sent.').waitFor();
  await button(omar, 'OK').click();
  expect(asked).toEqual([]);
  await button(omar, SUMMARISE).click();
  await button(omar, 'Allow').click();
  await omar.getByText('Amal asks:').waitFor();
  await picture(omar, 'assistant-summary');
  await button(omar, 'OK').click();
  expect(asked[0]?.lines).toEqual([
    'Amal Haddad: Bring bread',
    'Amal Haddad: متى نأكل؟',
  ]);

  await choose(question, 'Translate');
  await omar.getByText('When do we eat?').waitFor();
  // The menu it was chosen from has one, too.
  await omar
    .getByRole('dialog', { name: 'Translation' })
    .getByRole('button', { name: 'Copy' })
    .click();
  await expect.poll(() => clipboardOf(omar)).toBe('When do we eat?');

  // Until it has gone, it takes the cursor out of the field.
  await omar.getByRole('dialog').waitFor({ state: 'detached' });
  const place = await question.boundingBox();
  await button(omar, OFFER).waitFor();
  const offer = await button(omar, OFFER).boundingBox();
  expect(offer?.y).toBeGreaterThan((place?.y ?? 0) + (place?.height ?? 0));
  await field(omar).fill('Wh');
  await expect.poll(() => button(omar, OFFER).count()).toBe(0);
  expect(await question.boundingBox()).toEqual(place);
  await field(omar).fill('');
  await button(omar, OFFER).click();
  await button(omar, 'I will ask').waitFor();
  await picture(omar, 'assistant-replies');
  // They answered something else.
  await write(amal, 'And who cooks?');
  await expect.poll(() => button(omar, 'I will ask').count()).toBe(0);
  await button(omar, OFFER).click();
  await button(omar, 'At eight').click();
  expect(await field(omar).inputValue()).toBe('At eight');
  await button(omar, 'Send message').click();
  await expect.poll(() => button(omar, OFFER).count()).toBe(0);

  await omar.unroute(/functions\/v1\/ai-assistant/);
  await omar.route(/functions\/v1\/ai-assistant/, (route) => route.abort());
  await write(amal, 'Good');
  await readsAfter(omar, 'unavailable', () => button(omar, OFFER).click());
});

test('a voice message is written out once, and stays so', async () => {
  const { amal, omar } = await twoInChat();
  const finger = await touch(button(amal, 'Record voice message'));
  await amal
    .getByTestId('recorded')
    .getByText(/0:0[1-9]/)
    .waitFor();
  await finger.lift();
  await omar.getByTestId('chat-row').click();
  await button(omar, 'Transcribe voice message').click();
  await button(omar, 'Allow').click();
  const transcript = omar.getByText(/^No language model/);
  await transcript.waitFor();
  await omar.reload();
  await transcript.waitFor();
  expect(await button(omar, 'Transcribe voice message').count()).toBe(0);
  await picture(omar, 'assistant-transcript');
});
