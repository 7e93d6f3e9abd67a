import { expect, test } from 'vitest';

import { encryptedPhone } from '../../test/encryptedPhone';

const START = Date.parse('2026-11-09T00:00:00Z');
const DAY = 24 * 3_600_000;

test('older chats are encrypted by one member after another, unless switched off', async () => {
  const people = [await encryptedPhone('amal'), await encryptedPhone('omar')];
  people.sort((a, b) => (a.userId < b.userId ? -1 : 1));
  const [first, second] = people as [(typeof people)[0], (typeof people)[0]];
  const chat = String(
    await first.call('create_direct_conversation', {
      other_user: second.userId,
    }),
  );
  await first.useEncryptByDefaultStore.getState().setEnabled(false);
  await first.maybeEncryptNewConversation(chat);
  for (const one of people) {
    await one.ensureDeviceRegistered();
    await one.learnChat(chat);
  }
  expect(await first.send(chat, 'Readable')).toBe(0);
  expect(await first.encryptLegacyConversations({ now: START })).toBe(0);

  await first.useEncryptByDefaultStore.getState().setEnabled(true);
  expect(await second.encryptLegacyConversations({ now: START })).toBe(0);
  expect(await first.encryptLegacyConversations({ now: START - 1 })).toBe(0);
  expect(await first.encryptLegacyConversations({ now: START })).toBe(1);
  // The second one only takes note.
  const next = { now: START + DAY };
  expect(await second.encryptLegacyConversations(next)).toBe(0);
  expect(await second.send(chat, 'Sealed')).toBe(1);
});
