/*
 * Seals a file of 300 MiB and opens it again, and checks that neither step needs more than 64 MiB
 * of memory. The limit can't be kept by code that holds the whole file at once. The file is
 * written in pieces for the same reason.
 */
import { test } from 'vitest';

import { median, peakMiB, within } from '../../../test/measure';
import { newPhone } from '../../../test/phone';

const MIB = 1 << 20;

test('memory for a backup, however long somebody has been writing', async () => {
  const { fileCipher, files, sodium } = await newPhone('amal').start(
    async () => ({
      ...(await import('../../crypto/fileCipher')),
      ...(await import('../../platform/files')),
      ...(await import('../../platform/sodium')),
    }),
  );
  await sodium.ready;
  const place = (name: string) => files.cacheFolder + name;
  const writer = await files.openWriterAsync(place('chats'));
  const piece = new Uint8Array(MIB);
  // One buffer serves for every piece, so each write has to end before the next fill. Values wrap
  // at 256: piece 256 holds zeros again.
  for (let at = 0; at < 300; at += 1) await writer.write(piece.fill(at));
  await writer.close();

  const key = sodium.toBase64(sodium.randomBytes(32));
  const seal = {
    userId: crypto.randomUUID(),
    createdAt: new Date().toISOString(),
    secret: { keyId: '0123456789abcdef', key },
    vaultKey: null,
  };
  const sealing = () =>
    fileCipher.sealBackup(place('chats'), place('backup'), seal);
  const opening = () =>
    fileCipher.openBackup(place('backup'), place('chats'), seal);
  // Sealing has to come first, as opening reads the file it leaves; entries keep the order in
  // which they are written here.
  for (const [what, job] of Object.entries({ sealing, opening })) {
    let ms = 0;
    const peak = await peakMiB(async () => {
      ms = await median(1, job);
    });
    console.info(`${what} 300 MiB takes ${Math.round(ms)} ms`);
    within(`memory for ${what} 300 MiB`, peak, 64, 'MiB');
  }
});
