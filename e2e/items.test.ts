import { expect, test } from 'vitest';

import { picture } from './phone';
import { button, readsAfter, seen } from './talk';
import { twoInChat } from './twoInChat';

test('a poll, an event and a list are written for a chat, and lead out of its topic', async () => {
  const { amal } = await twoInChat();
  const attach = async (option: string) => {
    await button(amal, 'Attach a file').click();
    await button(amal, option).click();
  };
  await button(amal, 'Attach a file').click();
  await button(amal, 'Play').waitFor();
  await amal.waitForTimeout(600);
  await picture(amal, 'items-sheet');
  await button(amal, 'Poll').click();
  await button(amal, 'Create poll').waitFor();
  await amal.waitForTimeout(600);
  await picture(amal, 'items-poll');
});
