import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../../../test/chatPhone';
import { done, newGroup, signUp } from '../../../../test/people';

vi.spyOn(console, 'info').mockReturnValue();

test('a mention leads to people of the group, also to those who blocked the reader', async () => {
  const sara = await signUp('sara');
  const omar = await signUp('omar');
  const nour = await signUp('nour');
  const { person, userId } = await newChatPhone('amal');
  const { findMentioned } = await import('./findMentioned');
  const group = await newGroup(person, 'Soup', [sara]);
  for (const { client, id } of [sara, nour])
    await done(
      client
        .from('blocked_users')
        .insert({ blocker_id: id, blocked_id: userId })
        .select(),
    );
  const find = ({ username }: { username: string }) =>
    findMentioned(username, group);
  expect(await find(sara)).toBe(sara.id);
  expect(await find(omar)).toBe(omar.id);
  expect(await find(nour)).toBeNull();
});
