import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';
import { signUp } from '../../test/people';

test('words that find no room at one start are kept for the next', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const omar = await signUp('omar');
  const amal = await newChatPhone('amal');
  const chat = await amal.app.openDirectConversation(omar.id);
  const change = async (sql: string) =>
    (await amal.app.getDatabase()).execAsync(sql);
  await change(`CREATE TRIGGER no_room BEFORE INSERT ON messages
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);

  void amal.write(chat, 'Written last');
  amal.app.setAppVisibility('background');
  amal.end();
  await amal.reopen();
  expect(await amal.texts(chat)).toEqual([]);

  await change('DROP TRIGGER no_room');
  amal.end();
  await amal.reopen();
  expect(await amal.texts(chat)).toEqual(['Written last']);
});
