import { expect, test } from 'vitest';

import { twoInChat } from '../../../../test/chatPhone';
import { done, newGroup } from '../../../../test/people';

const { amal, omar } = await twoInChat({
  with: () => [
    import('./inviteToWatch'),
    import('../../../database/dao/taskChatsDao'),
  ],
});

test('a group is invited by those who may write there, and nothing of others stays unsent', async () => {
  const call = (name: string, values: object) =>
    done<string>(omar.app.supabase.rpc(name, values));
  const group = await newGroup(omar.person, 'Harbour', [amal.person]);
  const mayWrite = async () =>
    (await amal.app.readTaskChats([group], amal.userId)).get(group)?.mayWrite;
  await expect.poll(mayWrite).toBe(true);
  await amal.app.inviteToWatch(group, amal.userId, 'a-B_c1d2E3f');
  await call('update_group_moderation', {
    group_id: group,
    new_admins_only_send: true,
    new_slow_mode_seconds: null,
  });
  await expect.poll(mayWrite).toBe(false);
  await amal.app.inviteToWatch(group, amal.userId, 'second_song');
  expect(await amal.texts(group)).toEqual([
    '🎬 Watch together: https://youtu.be/a-B_c1d2E3f',
  ]);
});
