import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { type ChatPhone, newChatPhone } from '../../test/chatPhone';

let amal: ChatPhone;
let omar: ChatPhone;
let chat: string;

beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  amal = await newChatPhone('amal');
  omar = await newChatPhone('omar');
  chat = await amal.app.openDirectConversation(omar.userId);
});
afterAll(() => {
  amal.end();
  omar.end();
});
beforeEach(() => omar.app.clearConversationMessages(chat));

test.each([
  // Nothing else happens that would make the phone ask again.
  ['is out of order for a while', 503, {}, 2_500],
  ['lacks the procedure for all chats', 404, { code: 'PGRST202' }, Infinity],
])('what was missed comes by itself when the server %s', async (...trouble) => {
  const [name, status, fault, lastsMs] = trouble;
  omar.setOnline(false);
  await amal.write(chat, name);
  await amal.app.processQueueOnce();
  const since = Date.now();
  omar.setFate((url) =>
    url.includes('sync_messages') && Date.now() - since < lastsMs
      ? new Response(JSON.stringify({ message: 'No', ...fault }), { status })
      : 'arrives',
  );
  omar.setOnline(true);
  await expect
    .poll(() => omar.texts(chat), { timeout: 9_000, interval: 50 })
    .toEqual([name]);
});
