import { expect, inject, test, vi } from 'vitest';

import { newChatPhone } from '../../../test/chatPhone';

test('a request goes to the administrators with its photos, and leaves none behind', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const amal = await newChatPhone('amal', {
    with: () => import('./identityVerification'),
  });
  const rana = await newChatPhone('rana', {
    with: () => import('./identityVerification'),
  });
  const { files } = amal.app;
  const take = async (name: string) => {
    const uri = files.cacheFolder + name;
    await files.writeAsync(uri, name);
    return uri;
  };
  const [passport, face] = [await take('passport'), await take('face')];

  amal.setOnline(false);
  await expect(amal.app.getMyVerification()).rejects.toThrow(/reach/);
  await expect(
    amal.app.submitVerification('passport', passport),
  ).rejects.toThrow(/reach/);
  amal.setOnline(true);
  expect(await amal.app.getMyVerification()).toBeNull();
  await expect(
    amal.app.submitVerification('passport', `${passport}.gone`),
  ).rejects.toThrow('The selected file could not be read.');
  amal.setFate((url) =>
    url.includes('/rpc/submit') ? 'loses its answer' : 'arrives',
  );
  await amal.app.submitVerification('passport', passport, face);
  expect((await files.listAsync(files.cacheFolder)).sort()).toEqual([
    'face',
    'passport',
  ]);

  await expect(rana.app.listPendingVerifications()).rejects.toThrow(/^Only/);
  const digits = rana.number.replace('+', '');
  const address = `${inject('backendUrl')}/local/admins/${digits}`;
  await fetch(address, { method: 'POST' });
  const waiting = await rana.app.listPendingVerifications();
  const request = waiting.find(({ userId }) => userId === amal.userId);
  if (!request) throw new Error('The request is not there');
  const photos = [request.documentUrl, request.selfieUrl].map(async (url) =>
    (await fetch(url ?? '')).text(),
  );
  expect(await Promise.all(photos)).toEqual(['passport', 'face']);

  const reason = 'The document has expired.';
  await rana.app.reviewVerification(request, false, reason);
  expect(await amal.app.getMyVerification()).toMatchObject({
    status: 'rejected',
    rejectReason: reason,
  });
});
