import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../test/chatPhone';
import { done, keepContact, newGroup, signUp } from '../../test/people';

vi.spyOn(console, 'info').mockReturnValue();
vi.spyOn(console, 'warn').mockReturnValue();

const amal = await newChatPhone('amal', {
  with: () => [
    import('../database/dao/membershipDao'),
    import('../database/dao/phoneContactsDao'),
    import('./groupMembers'),
  ],
});

test('whoever looks at a group sees who comes and goes, also without a network', async () => {
  const [sara, omar, zeina] = await Promise.all([
    signUp('sara'),
    signUp('omar'),
    signUp('zeina'),
  ]);
  await keepContact(zeina, amal.person);
  const call = (name: string, values: object) =>
    done(amal.app.supabase.rpc(name, values));
  const group = await newGroup(amal.person, 'Soup', [sara, omar]);
  const person = { phone: '', name: 'Omar from work', userId: omar.id };
  await amal.app.savePhoneContact(person);

  const seen = () =>
    amal.app.useGroupMembersStore
      .getState()
      [group]?.filter(({ userId }) => userId !== amal.userId)
      .map(({ displayName, role }) => `${displayName}: ${role}`)
      .sort();
  amal.app.watchGroupMembers(group);
  await expect.poll(seen).toEqual(['Omar from work: member', 'sara: member']);

  await call('remove_group_member', { group_id: group, member_id: omar.id });
  await call('set_group_member_role', {
    group_id: group,
    member_id: sara.id,
    new_role: 'admin',
  });
  await call('add_group_member', { group_id: group, member_id: zeina.id });
  const now = ['sara: admin', 'zeina: member'];
  await expect.poll(seen).toEqual(now);

  amal.end();
  amal.setOnline(false);
  await amal.reopen();
  expect(seen()).toBeUndefined();
  amal.app.watchGroupMembers(group);
  await expect.poll(seen).toEqual(now);
  expect(await amal.app.getGroupMembers(group)).toHaveLength(3);
});

test('whoever stays behind alone sees that the owner has left', async () => {
  amal.setOnline(true);
  const lina = await signUp('lina');
  const group = await newGroup(lina, 'Walks', [amal.person]);
  const owners = () =>
    amal.app.useGroupMembersStore
      .getState()
      [group]?.filter(({ role }) => role === 'owner')
      .map(({ userId }) => userId);
  amal.app.watchGroupMembers(group);
  await expect.poll(owners).toEqual([lina.id]);
  await done(
    lina.client.rpc('leave_conversation', { target_conversation: group }),
  );
  await expect.poll(owners).toEqual([amal.userId]);
});

test('whoever is put out and back in without end asks a few times', async () => {
  const sara = await signUp('sara');
  const call = (name: string, values: object) =>
    done(sara.client.rpc(name, values));
  const group = await newGroup(sara, 'Soup', [amal.person]);
  let asked = 0;
  amal.setFate((url) => {
    if (url.includes('list_own_departures')) asked += 1;
    return 'arrives';
  });
  const answers = amal.holdAnswers(/list_own_departures/);
  const member = { group_id: group, member_id: amal.userId };
  for (let times = 0; times < 20; times += 1) {
    await call('remove_group_member', member);
    await call('add_group_member', member);
  }
  // They read each time that they were added. Catching up meanwhile brings some of
  // the removals, too, and may ask.
  const added = async () =>
    (await amal.texts(group)).filter((text) => text?.includes('member_added'));
  await expect.poll(added).toHaveLength(20);
  expect(asked).toBeLessThan(5);
  answers.release();
  await expect.poll(() => amal.app.readMembership(group)).toBe('in');
  amal.setFate(() => 'arrives');
});
