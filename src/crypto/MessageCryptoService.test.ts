import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';
import { DECRYPTION_FAILED, ENCRYPTED_PLACEHOLDER } from './placeholders';

const message = { senderId: 'Amal', clientMessageId: 'First' };

test('a text opens only as the message that it was written as', async () => {
  const app = await newPhone('texts').start(async () => ({
    ...(await import('../platform/sodium')),
    ...(await import('./chatKeyStore')),
    ...(await import('./MessageCryptoService')),
  }));
  const { encrypt, decrypt, clearPlaintextCache } = app.MessageCryptoService;
  await app.sodium.ready;
  const key = app.sodium.randomBytes(32);
  for (const [conversationId, epoch] of [
    ['chat', 1],
    ['chat', 2],
    ['other', 1],
  ] as const)
    await app.saveLocalKeys([{ conversationId, epoch, key }]);

  const envelope = await encrypt('chat', 1, 'See you', message);
  expect(await encrypt('chat', 1, 'See you', message)).not.toBe(envelope);
  expect(await decrypt('chat', 1, envelope, message)).toBe('See you');

  const end = envelope.at(-1) === 'A' ? 'B' : 'A';
  const wrong: Parameters<typeof decrypt>[] = [
    ['chat', 1, envelope, { ...message, senderId: 'Omar' }],
    ['chat', 1, envelope, { ...message, clientMessageId: 'Second' }],
    ['chat', 1, envelope, { ...message, senderId: '' }],
    ['chat', 2, envelope, message],
    ['other', 1, envelope, message],
    ['chat', 1, envelope.slice(3), message],
    ['chat', 1, envelope.slice(0, -1) + end, message],
    ['chat', 1, `${envelope}=`, message],
    ['chat', 1, `${envelope}\n`, message],
    ['chat', 1, envelope.slice(0, 34), message],
    ['chat', 1, '', message],
  ];
  // With the opened text in memory, and without.
  for (const repeat of [1, 2]) {
    for (const change of wrong)
      expect(await decrypt(...change), `${repeat} ${change[2]}`).toBe(
        DECRYPTION_FAILED,
      );
    clearPlaintextCache();
  }
  const lower = { senderId: 'amal', clientMessageId: 'first' };
  expect(await decrypt('chat', 1, envelope, lower)).toBe('See you');
  const sealed = await decrypt('chat', 9, envelope, message, {
    forDisplay: true,
  });
  expect(sealed).toBe(ENCRYPTED_PLACEHOLDER);
});
