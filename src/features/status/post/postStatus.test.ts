import { beforeEach, expect, test, vi } from 'vitest';

import { newChatPhone } from '../../../../test/chatPhone';
import type { Fate } from '../../../../test/phone';
import { signIn } from '../../../../test/signIn';
import type { PickedMedia } from '../../../platform/imagePicker.types';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
});

async function newAuthor() {
  const phone = await newChatPhone('amal', {
    with: () => [
      import('./postStatus'),
      import('./settleStatuses'),
      import('./statusDraft'),
      import('./typedWords'),
      import('../../../platform/keyValueStore.node'),
      import('../../../store/toasts'),
      import('./typedWords'),
    ],
  });
  const words = (content: string) => ({ kind: 'text' as const, content });
  return Object.assign(phone, {
    words,
    async pick(name: string, kind: PickedMedia['kind'] = 'image') {
      const uri = `${phone.app.files.cacheFolder}${name}`;
      await phone.app.files.writeAsync(uri, name);
      const picked = { uri, kind, mimeType: '', byteSize: name.length };
      return { ...picked, width: 1, height: 1, durationMs: null };
    },
    async statuses() {
      const { data } = await phone.app.supabase
        .from('statuses')
        .select('id, content, media_path');
      return data ?? [];
    },
    async stored() {
      const { data } = await phone.app.supabase.storage
        .from('status-media')
        .list(phone.userId);
      return data?.map(({ name }) => `${phone.userId}/${name}`) ?? [];
    },
    toast: () => phone.app.useToastStore.getState().message,
  });
}

const posting = (fate: Fate) => (url: string) =>
  url.includes('post_status') ? fate : 'arrives';

test('shared again after a lost answer, it stands there once and as it is now', async () => {
  const amal = await newAuthor();
  const { app } = amal;
  const draft = app.newStatusDraft();
  const sea = await amal.pick('sea.jpg');
  amal.setFate(posting('loses its answer'));
  await expect(app.postMediaStatus(sea, 'Sea', draft)).rejects.toThrow(
    'Could not reach the server.',
  );
  const [first] = await amal.statuses();
  await expect(app.postMediaStatus(sea, ' The sea ', draft)).rejects.toThrow();
  expect(await amal.statuses()).toEqual([{ ...first, content: 'The sea' }]);
  expect(await amal.stored()).toEqual([first?.media_path]);

  amal.setFate(posting('arrives'));
  await app.postMediaStatus(await amal.pick('hill.jpg'), 'Hill', draft);
  const [last, ...others] = await amal.statuses();
  expect(others).toEqual([]);
  expect(last).toMatchObject({ id: draft.id, content: 'Hill' });
  expect(last?.media_path).not.toBe(first?.media_path);
  // Its composer closes, and it stays.
  app.dropStatusDraft(draft);
  await app.settleStatuses();
  expect(await amal.statuses()).toHaveLength(1);
});

test('what was shared last stays, though an earlier try arrives later', async () => {
  const amal = await newAuthor();
  const { app } = amal;
  const draft = app.newStatusDraft();
  for (const [words, fate] of [
    ['Tea', 'loses its answer'],
    ['Coffee', 'arrives late'],
  ] as const) {
    amal.setFate(posting(fate));
    await expect(app.postStatus(amal.words(words), draft)).rejects.toThrow();
  }
  amal.setFate(posting('arrives'));
  await app.postStatus(amal.words('Tea'), draft);
  await amal.whenArrived();
  expect(await amal.statuses()).toMatchObject([{ content: 'Tea' }]);
});

test('a dropped status appears nowhere, whatever is still on its way', async () => {
  const amal = await newAuthor();
  const { app } = amal;
  const upload = amal.holdAnswers(/storage\/v1\/object\/status-media/);
  const video = app.newStatusDraft();
  const sharing = app.postMediaStatus(
    await amal.pick('waves.mp4', 'video'),
    '',
    video,
  );
  await Promise.all([
    expect(sharing).rejects.toThrow(app.StatusDroppedError),
    vi.waitUntil(upload.held).then(() => {
      app.dropStatusDraft(video);
      upload.release();
    }),
  ]);

  const late = app.newStatusDraft();
  amal.setFate(posting('arrives late'));
  await expect(app.postStatus(amal.words('Late'), late)).rejects.toThrow();
  app.dropStatusDraft(late);
  await app.settleStatuses();
  await amal.whenArrived();
  expect(await amal.statuses()).toEqual([]);

  // Shared again from a new composer, it never stands there beside the first.
  const lost = app.newStatusDraft();
  amal.setFate(posting('loses its answer'));
  await expect(app.postStatus(amal.words('Tea'), lost)).rejects.toThrow();
  amal.setOnline(false);
  app.dropStatusDraft(lost);
  await app.settleStatuses();
  amal.setOnline(true);
  amal.setFate(posting('arrives'));
  const again = app.newStatusDraft();
  await app.postStatus(amal.words('Tea'), again);
  expect(await amal.statuses()).toMatchObject([{ id: again.id }]);
  await app.supabase.rpc('withdraw_status', { status: again.id });

  const stored = app.newStatusDraft();
  amal.setFate(posting('loses its answer'));
  await expect(app.postStatus(amal.words('There'), stored)).rejects.toThrow();
  expect(await amal.statuses()).toHaveLength(1);
  amal.setOnline(false);
  app.dropStatusDraft(stored);
  amal.end();
  amal.setFate(posting('arrives'));
  await amal.reopen();
  amal.setOnline(true);
  amal.app.startSettlingStatuses();
  await expect.poll(amal.statuses).toEqual([]);
  expect(amal.toast()).toBeNull();
});

test('what one account is sharing never comes from the next', async () => {
  const amal = await newAuthor();
  const { app } = amal;
  app.typedWords.keep('For my friends');
  const upload = amal.holdAnswers(/storage\/v1\/object\/status-media/);
  const sharing = app.postMediaStatus(
    await amal.pick('sea.jpg'),
    '',
    app.newStatusDraft(),
  );
  const ended = expect(sharing).rejects.toThrow(app.StatusDroppedError);
  await vi.waitUntil(upload.held);
  await app.supabase.auth.signOut({ scope: 'local' });
  const omar = await signIn(app.supabase);
  await vi.waitUntil(
    () => app.useAuthStore.getState().session?.user.id === omar,
  );
  upload.release();
  await ended;
  await app.settleStatuses();
  expect(await amal.statuses()).toEqual([]);
  expect(amal.toast()).toBeNull();
  expect(app.typedWords.read()).toBe('');
  expect(app.keyValueStore.getItem('ovu_status_words')).toBeNull();
});

test.each([
  ['before it left', 'is lost', 0, 'Could not post your status.'],
  ['still on its way', 'arrives late', 0, 'Could not post your status.'],
  ['when only the answer was missing', 'arrives', 1, null],
  ['more than a day ago', 'is lost', 0, null],
] as const)(
  'an application that ended %s says afterwards what became of it',
  async (when, fate, count, told) => {
    const amal = await newAuthor();
    const answer = amal.holdAnswers(/post_status/);
    const { app } = amal;
    amal.setFate((url) => {
      if (!url.includes('post_status') || fate === 'arrives') return 'arrives';
      amal.end();
      return fate;
    });
    app.typedWords.keep(' Hello');
    // Nobody is there any more to hear of it.
    app
      .postStatus(amal.words('Hello'), app.newStatusDraft())
      .catch(() => undefined);
    if (fate === 'arrives') {
      await vi.waitUntil(answer.held);
      amal.end();
    } else await amal.whenEnded();
    amal.setFate(posting('arrives'));
    await amal.reopen();
    if (when === 'more than a day ago') {
      const key = 'ovu_unsettled_statuses';
      const notes = amal.app.keyValueStore.getItem(key) ?? '';
      const older = notes.replace(/"notedAt":"\d+/, '"notedAt":"2020');
      amal.app.keyValueStore.setItem(key, older);
    }
    await amal.app.settleStatuses();
    await amal.whenArrived();
    expect(await amal.statuses()).toHaveLength(count);
    expect(amal.toast()).toBe(told);
    // What stands there isn't offered to be shared once more.
    expect(amal.app.typedWords.read()).toBe(count ? '' : ' Hello');
  },
);
