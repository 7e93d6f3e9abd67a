import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { type ChatPhone, newChatPhone } from '../../test/chatPhone';
import { done } from '../../test/people';

let amal: ChatPhone;
let omar: ChatPhone;
let chat: string;

beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  amal = await newChatPhone('amal');
  omar = await newChatPhone('omar');
  chat = await amal.app.openDirectConversation(omar.userId);
});
afterAll(() => {
  amal.end();
  omar.end();
});

const statusOf = async (phone: ChatPhone, id: string) =>
  (await phone.read(chat)).find((each) => each.clientMessageId === id)
    ?.syncStatus;

test('a photo arrives sealed, and opens at the other side', async () => {
  const bytes = crypto.getRandomValues(new Uint8Array(50_000));
  const { clientMessageId } = await amal.sendFile(chat, bytes);
  await expect
    .poll(() => statusOf(amal, clientMessageId))
    .toMatch(/sent|deliv/);
  const [row] = await done(
    omar.app.supabase
      .from('attachments')
      .select('*')
      .eq('conversation_id', chat),
  );
  const { data } = await omar.app.supabase.storage
    .from(row.storage_bucket)
    .download(row.storage_path);
  const stored = new Uint8Array(await data!.arrayBuffer());
  expect(
    await omar.app.MediaCryptoService.decrypt(
      chat,
      row.key_epoch,
      stored,
      row.cipher_nonce,
    ),
  ).toEqual(bytes);
  expect(row.digest).toHaveLength(64);
});
