import { expect, test, vi } from 'vitest';
import library from 'libsodium-wrappers-sumo';

import { newPhone } from '../../test/phone';
import type { BackupSecret } from './backupEnvelope';

const bytes = (length: number, first: number) =>
  Uint8Array.from({ length }, (_, index) => first + index);

const chat = '6F1A4C7E-0b5d-4e0a-9d57-2f1f3b8c9a10';
const epoch = 3;
const message = {
  senderId: 'c0ffee00-1111-4222-8333-444455556666',
  clientMessageId: '0badcafe-7777-4888-9999-aaaabbbbcccc',
};

/**
 * What stands here is stored on phones and servers. If this test fails, the code
 * is wrong, never the expected value.
 */
const fixed = {
  backup:
    '{"format":"ovu-wendral-backup","version":3,"userId":"user","createdAt":"2027-01-30T10:00:00.000Z","keyId":"0123456789abcdef","nonce":"BwcHBwcHBwcHBwcHBwcHBwcHBw","ciphertext":"iVdjnTdkYDm3OBBEutYvfWiMdjSZhh4uR5O01cklfuzazny-","vaultNonce":"BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcH","vaultKey":"gto9vzYArv8Q9xtIMFYLU-y2sEYSmLlER0AbaKqpCsn0xk6JGo7Crk8H7H_k988M"}',
  backupKey:
    '{"format":"wendral-backup-key","version":1,"userId":"user","keyId":"0123456789abcdef","salt":"BwcHBwcHBwcHBwcHBwcHBw","nonce":"BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcH","ciphertext":"aVAbsMmEs0t8fGsWVWIabiL31oYkcdKxXQTP_hCOpbQErOo6vvhE5mPm739xMw5p"}',
  backupWithPassphrase:
    '{"format":"ovu-wendral-backup","version":1,"userId":"user","createdAt":"2027-01-30T10:00:00.000Z","salt":"BwcHBwcHBwcHBwcHBwcHBw","nonce":"BwcHBwcHBwcHBwcHBwcHBwcHBw","ciphertext":"Wmdcie5NQpGZ_gTYCWZS9jsEwLRr3ijvMzV7XNHqDs99fz44","vaultNonce":"BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcH","vaultKey":"k5XgEw1KMHLz9HsmIDTeHwM9r7gquDs7cE2OIJvUWhVYSwHmq48fwEUaSKi32GgF"}',
  chatKeyAtRest:
    'lk1:BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcH.ULWa73oTZNDAc6UiAji4B60-RlH0V0ffWsIZW7Wu9krF_d8aTgUPRYZoNk5F1vRS',
  chunks: [
    'aQ7_IjVLDY_Uxg-xpBxj4AykJ7Wj1NeE',
    'EghtpJgxswLj8MpfK6BnFXq-NaFMw3Wv',
    'pKzgyfUpRb5qQI5zU4ky2J1PTLg',
  ],
  digest: 'f2ffd9a5deefa6213c2138a27aa6f2c15f6417bbfd73fdbe20ce6c5ed6292c6c',
  file: '571Y3Ftvw5x1kH4rTSl2MInR1SUX4tSzqqlR5hXNPOhzdGDL BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcH',
  keyCheck: '66e0756723c265ae456e5e07c079b13274fa2c500b6f07835d8ad4d43816e13a',
  keyExchangeSignature:
    'cSmJeXILn3GCFVtYZttBl9MDIDeUWIrtsN4-gO5iQ6Gm0OWQ_EaUbufYEMk3Sjv5lLlFwKqx7k07zDRR5uX2CA',
  textBefore:
    'BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHp9c3uTBJNAvtEVw8o-2QbZyvErvi7gANMAI',
  preview:
    'enc1:BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcH:571Y3Ftvw5x1kH4rTSl2MInR1SUX4tSzqqlR5hXNPOhzdGDL',
  text: 'v2:BwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHp9c3uTBJNAvtEYOppBQjIcCAX3l9YNmL6HU',
  wrapSignature:
    'X3u-KTo20GI5AGrdfg6hSOvWLovQNc8KNZ48tLNHav-HAMpB-jpIh4xwyR15_4Zw1fzZ_hVZCkrkzUWFyxTcBQ',
};

test('sealed things keep their form for ever', async () => {
  vi.spyOn(crypto, 'getRandomValues').mockImplementation((array) => {
    (array as Uint8Array).fill(7);
    return array;
  });
  const app = await newPhone('formats').start(async () => ({
    ...(await import('../platform/sodium')),
    ...(await import('./backupKey')),
    ...(await import('./chatKeyCopies')),
    ...(await import('./chatKeyStore')),
    ...(await import('./chunkedMedia')),
    ...(await import('./fileCipher')),
    ...(await import('./fileDigest')),
    ...(await import('./keyBinding')),
    ...(await import('./localKeyVault')),
    ...(await import('./MediaCryptoService')),
    ...(await import('./MessageCryptoService')),
    ...(await import('./thumbnails')),
    ...(await import('../platform/files')),
    ...(await import('../services/accountSecureStore')),
    ...(await import('../database/dao/sessionKeysDao')),
  }));
  const { MessageCryptoService, sodium } = app;
  await sodium.ready;
  const key = bytes(32, 0);
  const vaultKey = sodium.toBase64(bytes(32, 100));
  await app.setItemAsync('ovu_local_key_vault_v1', vaultKey);
  await app.saveLocalKeys([{ conversationId: chat, epoch, key }]);

  const signer = library.crypto_sign_seed_keypair(bytes(32, 50)).privateKey;
  const sign = (text: string) =>
    sodium.toBase64(sodium.signDetached(text, signer));
  const seal = (now: number) =>
    MessageCryptoService.encrypt(chat, epoch, 'Ahlan 👋', message, { now });
  const chunks: Uint8Array[] = [];
  const file = bytes(20, 1);
  await app.encryptStream(
    key,
    bytes(19, 1),
    file.length,
    (async function* () {
      yield file;
    })(),
    (chunk) => void chunks.push(chunk.slice()),
    8,
  );
  const photo = await app.MediaCryptoService.encrypt(chat, epoch, file);
  const video = `${app.files.cacheFolder}video.mp4`;
  await app.files.writeAsync(video, new Uint8Array((1 << 20) + 1));

  const database = `${app.files.cacheFolder}chats.db`;
  const backup = `${database}.json`;
  await app.files.writeAsync(database, file);
  const sealBackup = async (secret: BackupSecret) => {
    await app.fileCipher.sealBackup(database, backup, {
      userId: 'user',
      createdAt: '2027-01-30T10:00:00.000Z',
      secret,
      vaultKey: sodium.toBase64(bytes(32, 100)),
    });
    return app.files.readTextAsync(backup);
  };
  const backupOf = { userId: 'user', keyId: '0123456789abcdef' };

  const sealed = {
    backup: await sealBackup({ ...backupOf, key: sodium.toBase64(key) }),
    backupWithPassphrase: await sealBackup({ passphrase: 'open sesame!' }),
    backupKey: await app.sealBackupKey(key, backupOf, 'A'.repeat(24)),
    text: await seal(Date.parse('2026-11-30T00:00:00Z')),
    textBefore: await seal(Date.parse('2026-11-29T23:59:59.999Z')),
    keyCheck: await app.keyCheckOf({ conversationId: chat, epoch, key }),
    chatKeyAtRest: await app.readSessionKey(chat, epoch),
    keyExchangeSignature: sign(app.kxBindingMessage('Device-1', 'public-key')),
    wrapSignature: sign(
      app.wrapBindingMessage(chat, epoch, 'Device-1', 'wrapped-key'),
    ),
    preview: await app.sealThumbnail(key, sodium.toStandardBase64(file)),
    file: sodium.toBase64(photo.ciphertext) + ' ' + photo.nonceBase64,
    digest: await app.fileDigest(video, {
      conversationId: chat,
      keyEpoch: epoch,
    }),
    chunks: chunks.map((chunk) => sodium.toBase64(chunk)),
  };
  expect(sealed).toEqual(fixed);
});
