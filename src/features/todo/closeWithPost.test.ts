import { expect, test } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';
import { done, newGroup } from '../../../test/people';

const { amal, omar, chat } = await twoInChat({
  with: () => [
    import('../../database/dao/taskChatsDao'),
    import('./closeWithPost'),
    import('./todoService'),
  ],
});
const { app } = amal;

test('a task that is closed in the second try is posted once, under its topic', async () => {
  const messageId = await amal.send(chat, '#garden Who waters the lemons?');
  const todo = await app.addTodo('Water the lemons', null, {
    conversationId: chat,
    messageId,
  });
  const close = app.closingOf({ ...todo!, conversationId: chat });
  const uri = `${app.files.cacheFolder}proof`;
  const proof = {
    ...{ uri, name: 'proof.txt', mimeType: 'text/plain' },
    byteSize: 5,
  };
  await expect(close('Done!', [proof])).rejects.toThrow();
  expect((await app.listTodos()).open).toHaveLength(1);

  await app.files.writeAsync(uri, new TextEncoder().encode('proof'));
  expect(await close(' Done! ', [proof])).toBe('garden');
  await close(' Done! ', [proof]);
  expect((await app.listTodos()).open).toEqual([]);
  await expect
    .poll(() => omar.texts(chat))
    .toEqual([
      '#garden Who waters the lemons?',
      '#garden ✅ Task closed: Water the lemons\nDone!',
      '#garden',
    ]);
  await expect
    .poll(async () => (await omar.files(chat)).map((file) => file.fileName))
    .toEqual(['proof.txt']);
});

test('a task tells its chat nothing where the person may not write', async () => {
  const call = (name: string, values: object) =>
    done(omar.app.supabase.rpc(name, values));
  const group = await newGroup(omar.person, 'Harbour', [amal.person]);
  const known = async () =>
    (await app.readTaskChats([group], amal.userId)).get(group);
  const letOnlyAdminsWrite = (new_admins_only_send: boolean) =>
    call('update_group_moderation', {
      group_id: group,
      new_admins_only_send,
      new_slow_mode_seconds: null,
    });
  const free = { id: group, name: 'Harbour', mayWrite: true };
  await expect.poll(known).toEqual(free);
  await letOnlyAdminsWrite(true);
  await expect.poll(known).toEqual({ ...free, mayWrite: false });
  await letOnlyAdminsWrite(false);
  await expect.poll(known).toEqual(free);
  await call('remove_group_member', {
    group_id: group,
    member_id: amal.userId,
  });
  await expect.poll(known).toEqual({ ...free, mayWrite: false });
});
