import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../../../test/chatPhone';
import { signUp } from '../../../../test/people';

const OMAR = '0b0e7e7e-0000-4000-8000-000000000001';

const newAuthor = () =>
  newChatPhone('amal', {
    with: () => [
      import('./audienceSummary'),
      import('./statusPrivacyStore'),
      import('./storeCloseFriends'),
      import('./usePeopleChoice'),
      import('../../people/blockService'),
      import('../statusAnswers'),
      import('../post/postStatus'),
      import('../post/statusDraft'),
      import('../../../platform/secureStore.node'),
      import('../../../services/accountSecureStore'),
    ],
  });

test('a choice that makes no sense any more shows nobody anything', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const amal = await newAuthor();
  const cases: [stored: string, audience: string | null, summary: string][] = [
    ['{"audience":"except","members":[]}', 'except', 'My contacts'],
    [
      `{"audience":"only","members":["${OMAR}"]}`,
      'only',
      'Only share with 1 person',
    ],
    ['{"audience":"only","members":[]}', null, 'Who can see my status'],
    [
      `{"audience":"except","members":["${OMAR}",7]}`,
      null,
      'Who can see my status',
    ],
    ['{"audience":"family","members":[]}', null, 'Who can see my status'],
    ['{"audience":"exc', null, 'Who can see my status'],
  ];
  for (const [stored, audience, summary] of cases) {
    await amal.app.setItemAsync('ovu_status_privacy', stored);
    await amal.reopen();
    const { app } = amal;
    await app.useStatusPrivacyStore.getState().load();
    const privacy = app.useStatusPrivacyStore.getState();
    expect(privacy.audience, stored).toBe(audience);
    expect(app.audienceSummary(privacy.audience, privacy.members)).toBe(
      summary,
    );
  }
  const { app } = amal;
  const share = () =>
    app.postStatus({ kind: 'text', content: 'Hello' }, app.newStatusDraft());
  await expect(share()).rejects.toThrow(app.AudienceUnknownError);
  // Nobody has this account any more.
  await app.useStatusPrivacyStore.getState().set('only', [OMAR]);
  await expect(share()).rejects.toThrow(app.AudienceUnknownError);
  // There are none.
  await app.useStatusPrivacyStore.getState().set('close_friends');
  await expect(share()).rejects.toThrow(app.AudienceUnknownError);
});

test('a choice holds once it is stored, and ends with its account', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const amal = await newAuthor();
  const { app } = amal;
  const privacy = () => app.useStatusPrivacyStore.getState();
  await privacy().load();
  expect(privacy().audience).toBe('everyone');
  await privacy().set('only', [OMAR]);

  const write = vi.spyOn(app.secureStore, 'setItemAsync');
  write.mockRejectedValueOnce(new Error('The key store is busy'));
  await expect(privacy().set('everyone')).rejects.toThrow();
  expect(privacy()).toMatchObject({ audience: 'only', members: [OMAR] });

  await app.supabase.auth.signOut({ scope: 'local' });
  await expect.poll(() => privacy().audience).toBeNull();
});

test('whoever is left out after a try that failed halfway is no close friend', async () => {
  const amal = await newAuthor();
  const { app } = amal;
  const [omar, sara] = [await signUp('Omar'), await signUp('Sara')];
  let requests = 0;
  amal.setFate((url, init) => {
    if (!url.includes('close_friends') || init?.method !== 'POST')
      return 'arrives';
    requests += 1;
    return requests === 1 ? 'loses its answer' : 'is lost';
  });
  await expect(app.storeCloseFriends([omar.id, sara.id])).rejects.toThrow();
  amal.setFate(() => 'arrives');
  await app.storeCloseFriends([sara.id]);
  expect(await app.listCloseFriends()).toEqual([sara.id]);
});

test('nobody who is blocked looks chosen, but stays left out', async () => {
  const { app } = await newAuthor();
  const [omar, sara] = [await signUp('Omar'), await signUp('Sara')];
  await app.storeCloseFriends([omar.id, sara.id]);
  await app.blockUser(omar.id);
  expect(await app.readMembers('close_friends')).toEqual([sara.id]);

  const privacy = app.useStatusPrivacyStore.getState();
  await privacy.set('only', [omar.id]);
  expect(await app.readMembers('only')).toEqual([]);
  await privacy.set('except', [omar.id]);
  expect(await app.readMembers('except')).toEqual([omar.id]);
});
