import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';
import { signUp } from '../../test/people';

test('words that find no room at one start are kept for the next, and hold back no others', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const omar = await signUp('omar');
  const amal = await newChatPhone('amal');
  const chat = await amal.app.openDirectConversation(omar.id);
  const sara = await signUp('sara');
  const other = await amal.app.openDirectConversation(sara.id);
  const change = async (sql: string) =>
    (await amal.app.getDatabase()).execAsync(sql);
  await change(`CREATE TRIGGER no_room BEFORE INSERT ON messages
    WHEN NEW.conversation_id = '${chat}'
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);

  void amal.write(chat, 'Written last');
  void amal.write(other, 'Written afterwards');
  amal.app.setAppVisibility('background');
  amal.end();
  await amal.reopen();
  expect(await amal.texts(chat)).toEqual([]);
  expect(await amal.texts(other)).toEqual(['Written afterwards']);

  await change('DROP TRIGGER no_room');
  amal.end();
  await amal.reopen();
  expect(await amal.texts(chat)).toEqual(['Written last']);
});
