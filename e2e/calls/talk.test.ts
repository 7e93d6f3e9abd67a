import type { Page } from 'playwright-core';
import { test } from 'vitest';

import { button } from '../talk';
import { answer, callByVoice, getsMore, twoCallers } from './callers';

const says = (page: Page, text: string) => page.getByText(text).waitFor();

test('two people hear and see each other, and share a screen', async () => {
  const { amal, omar } = await twoCallers({ sharesScreen: true });
  await callByVoice(amal);
  await answer(omar);
  for (const page of [amal, omar]) {
    await getsMore(page, 'sound');
    await says(page, 'End-to-end encrypted');
  }

  await button(omar, 'Mute').click();
  await says(amal, 'Omar Darwish is muted');
  await button(omar, 'Unmute').click();
  await amal.getByText('Omar Darwish is muted').waitFor({ state: 'hidden' });

  await button(omar, 'Video').click();
  await button(amal, 'Turn on video').click();
  for (const page of [amal, omar]) await getsMore(page, 'frames');
});
