import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

test('stickers stand newest first, and other files are none', async () => {
  const { files, createStickerFromImage, deleteMySticker, listMyStickers } =
    await newPhone('amal').start(async () => ({
      ...(await import('../platform/files')),
      ...(await import('./myStickers')),
    }));
  expect(await listMyStickers()).toEqual([]);
  const photo = `${files.cacheFolder}photo.jpg`;
  await files.writeAsync(photo, 'Nothing is drawn here');
  const old = await createStickerFromImage(photo, 900);
  const recent = await createStickerFromImage(photo, 1_000);
  const folder = old.uri.slice(0, old.uri.lastIndexOf('/') + 1);
  await files.writeAsync(`${folder}found.png`, '');
  await files.writeAsync(`${folder}notes.txt`, '');
  const found = { uri: `${folder}found.png`, createdAt: 0 };
  expect(await listMyStickers()).toEqual([recent, old, found]);

  await deleteMySticker(recent.uri);
  await deleteMySticker(recent.uri);
  expect(await listMyStickers()).toEqual([old, found]);
});
