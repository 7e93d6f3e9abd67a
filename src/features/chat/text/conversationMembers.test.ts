import { expect, test } from 'vitest';

import { done, keepContact, signUp } from '../../../../test/people';
import { newPhone } from '../../../../test/phone';
import { signIn } from '../../../../test/signIn';

test('everybody else in a group can be mentioned', async () => {
  const [sara, omar] = [await signUp('sara'), await signUp('omar')];
  const { supabase, listMentionableMembers } = await newPhone('amal').start(
    async () => ({
      ...(await import('../../../services/supabase')),
      ...(await import('./conversationMembers')),
    }),
  );
  const amal = await signIn(supabase);
  for (const friend of [sara, omar])
    await keepContact(friend, { ...friend, id: amal });
  const group = await done(
    supabase.rpc('create_group_conversation', {
      group_title: 'Soup',
      member_ids: [sara.id, omar.id],
    }),
  );
  const members = await listMentionableMembers(group, amal);
  expect(members.map(({ username }) => username).sort()).toEqual(
    [sara.username, omar.username].sort(),
  );
  expect(members.map(({ displayName }) => displayName).sort()).toEqual([
    'omar',
    'sara',
  ]);
});
