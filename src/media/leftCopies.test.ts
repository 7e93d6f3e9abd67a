import { setTimeout as sleep } from 'node:timers/promises';

import { expect, test } from 'vitest';

import { newPhone } from '../../test/phone';

test('what was in hand when the application ended is gone after the next start', async () => {
  const phone = newPhone('copies');
  const start = () =>
    phone.start(async () => ({
      ...(await import('./leftCopies')),
      ...(await import('../platform/files')),
    }));
  const { files } = await start();
  const before = ['ImagePicker/video.mp4', 'picture12.jpg', 'faces/face.jpg'];
  for (const name of before)
    await files.writeAsync(files.cacheFolder + name, '');
  phone.end();

  const next = await start();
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
