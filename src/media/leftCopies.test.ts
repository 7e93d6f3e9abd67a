import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { newPhone, type Phone } from '../../test/phone';

const start = (phone: Phone) =>
  phone.start(async () => ({
    ...(await import('./leftCopies')),
    ...(await import('./leftPhoto')),
    ...(await import('../platform/files')),
  }));

test('what was in hand when the application ended is gone after the next start', async () => {
  const phone = newPhone('copies');
  const { files } = await start(phone);
  const before = ['ImagePicker/video.mp4', 'picture12.jpg', 'faces/face.jpg'];
  for (const name of before)
    await files.writeAsync(files.cacheFolder + name, '');
  phone.end();

  const next = await start(phone);
  const folder = next.files.cacheFolder;
  // Files bear the time of the system's last tick, some milliseconds ago.
  await sleep(20);
  await next.files.writeAsync(`${folder}ImagePicker/now.jpg`, '');
  await next.removeLeftCopies();
  const isThere = [...before, 'ImagePicker/now.jpg'].map(
    async (name) => (await next.files.infoAsync(folder + name)) !== null,
  );
  expect(await Promise.all(isThere)).toEqual([false, false, true, true]);
});

test('a photo that was taken for a chat when the application ended waits there, and for nothing else', async () => {
  const phone = newPhone('camera');
  /** Ends it behind the camera. Answers what the next start has for each chat. */
  async function endBehindCamera(openFor: (string | null)[], photo: string) {
    const { files, noteCamera } = await start(phone);
    const folder = `${files.cacheFolder}ImagePicker/`;
    await files.removeAsync(folder);
    await files.writeAsync(`${folder}older.jpg`, 'older');
    await sleep(20);
    openFor.forEach(noteCamera);
    await sleep(20);
    await files.writeAsync(`${folder}taken.jpg`, photo);
    phone.end();

    const next = await start(phone);
    await sleep(20);
    await next.removeLeftCopies();
    const found = [];
    for (const chat of ['omar', 'amal', 'amal'])
      found.push((await next.takeLeftPhoto(chat))?.byteSize);
    return [...found, (await next.files.listAsync(folder)).join()];
  }
  const nothing = [undefined, undefined, undefined, ''];
  expect(await endBehindCamera(['amal'], 'photo')).toEqual([
    ...[undefined, 5, undefined],
    'taken.jpg',
  ]);
  // Backed out; for the badge; after the chat's own had come.
  expect(await endBehindCamera(['amal'], '')).toEqual(nothing);
  expect(await endBehindCamera([null], 'badge')).toEqual(nothing);
  expect(await endBehindCamera(['amal', null], 'photo')).toEqual(nothing);
});
