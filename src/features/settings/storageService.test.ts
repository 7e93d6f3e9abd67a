import { expect, test } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';
import { done, newGroup } from '../../../test/people';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../../database/dao/cacheDao'),
    import('../../database/dao/messageChangesDao'),
    import('../../database/dao/messageRemovalDao'),
    import('../../media/attachmentCache'),
    import('../../sync/firstCatchUp'),
    import('../../sync/mediaCare'),
    import('./storageService'),
  ],
});

const someBytes = () => crypto.getRandomValues(new Uint8Array(9_000));

test('who clears the cache loses nothing, and gets back nothing deleted', async () => {
  const { app } = omar;
  const call = (name: string, args: object) =>
    done(amal.app.supabase.rpc(name, args));
  const group = await newGroup(amal.person, 'Boats', [omar.person]);
  await amal.write(group, 'in a group that Omar has to leave');
  for (const text of ['one', 'deleted here', 'starred', 'unread'])
    await amal.write(chat, text);
  await amal.sendFile(chat, someBytes());
  await expect.poll(() => omar.read(chat)).toHaveLength(5);
  await expect.poll(() => omar.texts(group)).toHaveLength(1);
  await omar.write(chat, 'read by Amal');
  // It may come before its key does, and nobody has read it then.
  const unread = () => amal.app.getUnreadIncomingMessageIds(chat, amal.userId);
  await expect.poll(unread).toHaveLength(1);
  await amal.open(chat);
  await expect
    .poll(async () => (await omar.files(chat))[0]?.localUri)
    .toBeTruthy();
  await expect
    .poll(async () => (await omar.read(chat)).at(-1)?.syncStatus)
    .toBe('read');
  const [one, deleted, starred] = await omar.read(chat);
  await app.enqueueReadReceipt(chat, [one!.id], omar.userId);
  await app.deleteMessageLocally(deleted!.id);
  await app.setMessageStarred(starred!.id, true);
  await call('remove_group_member', {
    group_id: group,
    member_id: omar.userId,
  });
  await expect.poll(() => omar.texts(group)).toHaveLength(2);
  // These wait: one message, and the file of another.
  omar.setFate((url, init) =>
    /storage\/v1\/object\/chat-media|rest\/v1\/messages/.test(url) &&
    init?.method === 'POST'
      ? 'is lost'
      : 'arrives',
  );
  await omar.write(chat, 'waits');
  await omar.sendFile(chat, someBytes());

  const everything = async () => ({
    messages: await omar.read(chat),
    files: await omar.files(chat),
    group: await omar.texts(group),
    unread: await app.getUnreadIncomingCount(chat, omar.userId),
  });
  const before = await everything();
  const { databaseSizeBytes, ...counts } = await app.getStorageBreakdown();
  expect(counts).toMatchObject({ mediaFileCount: 2, mediaBytes: 18_000 });
  expect(databaseSizeBytes).toBeGreaterThan(0);

  await app.catchUpAllConversations();
  await app.clearCachedChats();
  expect(await omar.texts(chat)).toEqual(['starred', 'waits', null]);
  expect(await omar.texts(group)).toEqual(before.group);
  await app.clearLocalCache();
  // Meanwhile no chat is called empty.
  const firstCatchUp = () => app.useFirstCatchUp.getState().state;
  expect(firstCatchUp()).toBe('running');
  await expect.poll(everything).toEqual(before);
  await expect.poll(firstCatchUp).toBe('done');

  await app.deleteLocalMedia();
  const left = (await omar.files(chat)).map(({ localUri }) => localUri);
  expect(left).toEqual([null, before.files[1]?.localUri]);
  expect(await app.files.listAsync(app.MEDIA_FOLDER)).toHaveLength(1);
  // A file that the person had deleted comes at a tap, not by itself.
  await app.catchUpAllConversations();
  const [photo] = await omar.files(chat);
  expect(photo?.localUri).toBeNull();
  expect(await app.ensureAttachmentCached(photo!)).toBeTruthy();
});

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1536, '1.5 KB'],
  [1048575, '1024.0 KB'],
  [1048576, '1.0 MB'],
  [1073741824, '1024.0 MB'],
])('%i bytes read as %s', (count, text) => {
  expect(amal.app.formatBytes(count)).toBe(text);
});
