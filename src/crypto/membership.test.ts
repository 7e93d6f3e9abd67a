import { expect, test, vi } from 'vitest';

import { newChatPhone, type ChatPhone } from '../../test/chatPhone';
import { keepContact, newGroup } from '../../test/people';

test('who was removed reads nothing written since, who is added reads everything', async () => {
  for (const level of ['info', 'warn'] as const)
    vi.spyOn(console, level).mockReturnValue();
  const amal = await newChatPhone('amal', {
    with: () => import('./encryptByDefault'),
  });
  const omar = await newChatPhone('omar');
  const zeina = await newChatPhone('zeina');
  const tablet = await newChatPhone('tablet', { linkedTo: zeina });
  const dina = await newChatPhone('dina');

  const call = async (procedure: string, values: object) => {
    const { data, error } = await amal.app.supabase.rpc(procedure, values);
    if (error) throw error;
    return data as unknown;
  };
  await keepContact(dina.person, amal.person);
  const members = [omar.person, zeina.person];
  const group = await newGroup(amal.person, 'Harbour', members);
  expect(await amal.app.maybeEncryptNewConversation(group)).toBe(true);
  await amal.app.catchUpAllConversations();
  const read = (phone: ChatPhone) => async () =>
    (await phone.texts(group)).filter((text) => !text?.startsWith('{'));

  await amal.write(group, 'With Zeina');
  for (const phone of [omar, zeina, tablet])
    await expect.poll(read(phone)).toEqual(['With Zeina']);

  // She is away when it happens, and her phone comes back later.
  zeina.setOnline(false);
  tablet.end();
  await call('remove_group_member', {
    group_id: group,
    member_id: zeina.userId,
  });
  await amal.app.catchUpAllConversations();
  await amal.write(group, 'Without her');
  const all = ['With Zeina', 'Without her'];
  await expect.poll(read(omar)).toEqual(all);
  await omar.write(group, 'And without her again');
  all.push('And without her again');
  await expect.poll(read(amal)).toEqual(all);

  await call('add_group_member', { group_id: group, member_id: dina.userId });
  await amal.app.SessionKeyService.provisionConversation(group);
  await expect.poll(read(dina)).toEqual(all);

  // One new key served both who wrote since.
  const [withHer = 0, ...since] = (await amal.read(group))
    .filter(({ messageType }) => messageType === 'text')
    .map(({ keyEpoch }) => keyEpoch ?? 0);
  const [newKey = 0] = since;
  expect(newKey).toBeGreaterThan(withHer);
  expect(since).toEqual([newKey, newKey]);

  zeina.setOnline(true);
  await tablet.reopen();
  for (const phone of [zeina, tablet]) {
    await phone.app.runFullSyncPass();
    expect(await read(phone)()).toEqual(['With Zeina']);
    expect(
      await phone.app.SessionKeyService.getSessionKey(group, newKey),
    ).toBeNull();
  }
});
