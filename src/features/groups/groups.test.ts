import { expect, test, vi } from 'vitest';

import { newChatPhone } from '../../../test/chatPhone';
import { keepContact, signUp } from '../../../test/people';
import type { GroupRole } from '../../database/records';
import { inOrder, memberOptions } from './memberActions';

test('a group whose answer was lost is made once, and read by nobody else', async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  const amal = await newChatPhone('amal', {
    with: () => [
      import('../../database/dao/membershipDao'),
      import('./groupService'),
    ],
  });
  const omar = await signUp('omar');
  await keepContact(omar, { ...omar, id: amal.userId });
  const request = crypto.randomUUID();
  const create = () => amal.app.createGroup(' Soup ', [omar.id], request);

  amal.setFate((url) =>
    url.includes('create_group') ? 'loses its answer' : 'arrives',
  );
  await expect(create()).rejects.toThrow(/server/);
  // What comes after the group is made may fail.
  amal.setFate((url) =>
    url.includes('rpc/') ? 'arrives' : Response.json({}, { status: 500 }),
  );
  const group = await create();
  amal.setFate(() => 'arrives');
  expect(await create()).toBe(group);
  expect(await amal.app.getConversationPreviews(amal.userId)).toMatchObject([
    { id: group, title: 'Soup', encryptionVersion: 1 },
  ]);
  const { data } = await omar.client.from('conversations').select('id');
  expect(data).toEqual([{ id: group }]);

  await amal.app.leaveGroup(group);
  expect(await amal.app.readMembership(group)).toBe('left');
});

test('whose settings refuse a group is said in the language of who makes it', async () => {
  const amal = await newChatPhone('reader', {
    with: () => [import('../../i18n'), import('./groupService')],
  });
  const omar = await signUp('omar');
  await amal.app.setLanguage('ar');
  await expect(
    amal.app.createGroup('Soup', [omar.id], crypto.randomUUID()),
  ).rejects.toThrow(/^لا يمكنك إضافة omar: لم تصلك/);
});

const member = (displayName: string, role: GroupRole) => ({
  userId: displayName,
  role,
  username: displayName,
  displayName,
  avatarUrl: null,
});
const [owner, admin, plain] = [
  member('Zeina Nasser', 'owner'),
  member('Omar Said', 'admin'),
  member('Amal', 'member'),
];

test.each([
  ['member', [], [], []],
  ['admin', [], ['remove'], ['admin', 'remove']],
  [
    'owner',
    ['owner'],
    ['dismiss', 'owner', 'remove'],
    ['admin', 'owner', 'remove'],
  ],
] as const)(
  'the %s of a group is offered what they may do',
  (role, withOwner, withAdmin, withPlain) => {
    const offered = [owner, admin, plain].map((other) =>
      memberOptions(other, role).map(({ key }) => key),
    );
    expect(offered).toEqual(
      [withOwner, withAdmin, withPlain].map((more) => [
        'message',
        'view',
        'verify',
        ...more,
      ]),
    );
  },
);

test('a group lists the user, who runs it, and the others by name', () => {
  const others = [plain, member('Basma', 'member'), admin, owner];
  const me = member('Yara', 'member');
  expect(
    inOrder([...others, me], me.userId).map(({ displayName }) => displayName),
  ).toEqual(['Yara', 'Zeina Nasser', 'Omar Said', 'Amal', 'Basma']);
});
