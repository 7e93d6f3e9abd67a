import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';

import { answer, callByVoice, twoCallers } from './calls/callers';
import { picture } from './phone';
import { button, readsAfter, write } from './talk';
import { twoInChat } from './twoInChat';

const FIRST = 'a-B_c1d2E3f';
const SECOND = 'second_song';

const frame = (page: Page) => page.frameLocator('iframe');

/** In seconds. */
async function placeIn(page: Page): Promise<number> {
  const [minutes = 0, seconds = 0] = (
    await frame(page).locator('time').innerText()
  )
    .split(':')
    .map(Number);
  return 60 * minutes + seconds;
}

const skipTo = (page: Page, seconds: number) =>
  frame(page).getByLabel('Position').fill(String(seconds));

test('people see a video in step, and whoever skips takes the others along', async () => {
  const { amal, omar } = await twoInChat();
  await write(amal, `🎬 Watch together: https://youtu.be/${FIRST}`);
  await omar.getByText('🎬 Watch together').click();
  await omar.getByText(`Video ${FIRST}`).waitFor();
  await picture(omar, 'invite');

  for (const page of [amal, omar])
    await page.getByRole('button', { name: /^Join/ }).click();
  await amal.getByText('2 watching').waitFor();
  await frame(amal).getByLabel('Play').click();
  await frame(omar).getByLabel('Pause').waitFor();
  await omar.getByText('Amal Haddad pressed play').waitFor();

  await skipTo(omar, 300);
  await expect.poll(() => placeIn(amal)).toBeGreaterThanOrEqual(300);
  expect(Math.abs((await placeIn(amal)) - (await placeIn(omar)))).toBeLessThan(
    4,
  );
  await readsAfter(amal, '🔥Omar Darwish', () =>
    button(omar, 'React 🔥').click(),
  );
  await picture(amal, 'watching');

  await frame(amal).getByLabel('Pause').click();
  await frame(omar).getByLabel('Play').waitFor();

  await omar.getByLabel('Play something else: paste a link').fill(SECOND);
  await button(omar, 'Play').click();
  await frame(amal).getByText(`Video ${SECOND}`).waitFor();
  await frame(amal).getByLabel('Pause').waitFor();
});

test('a call pauses the video here until it ends, and another begins from the call', async () => {
  const { amal, omar } = await twoCallers();
  await write(amal, `🎬 Watch together: https://youtu.be/${FIRST}`);
  await amal.getByRole('button', { name: /^Join/ }).click();
  await frame(amal).getByLabel('Play').click();
  await frame(amal).getByLabel('Pause').waitFor();

  await omar.getByText('🎬 Watch together').click();
  await callByVoice(omar);
  await button(amal, 'Decline').click();
  await frame(amal).getByLabel('Pause').waitFor();

  await callByVoice(omar);
  await answer(amal);
  await button(amal, 'Watch together').click();
  await frame(amal).getByLabel('Play').waitFor();
  await amal.getByLabel('Play something else: paste a link').fill(SECOND);
  await button(amal, 'Play').click();
  await frame(amal).getByLabel('Pause').waitFor();
  await picture(amal, 'watching-in-call');
  await button(omar, 'Watch together').click();
  await frame(omar).getByText(`Video ${SECOND}`).waitFor();
  await frame(omar).getByLabel('Pause').waitFor();
});
