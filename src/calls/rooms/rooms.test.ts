import { beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { type ChatPhone, newChatPhone } from '../../../test/chatPhone';

vi.mock('../../services/permissions', () => ({
  ensureCallPermissions: async () => true,
}));

async function newPerson(name: string) {
  const phone: ChatPhone = await newChatPhone(name);
  const { RoomManager } = await import('./RoomManager');
  const { useRoomStore } = await import('./roomStore');
  const { opened } = await import('../../platform/rtc.node');
  const room = useRoomStore.getState;
  return { phone, name, RoomManager, opened, room };
}
type Person = Awaited<ReturnType<typeof newPerson>>;

let people: Person[];

beforeAll(async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  people = [];
  for (const name of ['amal', 'omar', 'rana', 'sami', 'dina'])
    people.push(await newPerson(name));
});

beforeEach(
  () => () => people.forEach(({ RoomManager }) => RoomManager.leave()),
);

const live = ({ opened }: Person) =>
  opened.connections.filter((one) => one.connectionState === 'connected')
    .length;

test('each hears each over one connection', async () => {
  const [amal, omar] = people as [Person, Person];
  const roomId = await amal.RoomManager.createLinkRoom('video');
  amal.RoomManager.join(roomId);
  omar.RoomManager.join(roomId);
  await vi.waitUntil(() => amal.room().participants[0]?.streamUrl);
  await vi.waitUntil(() => omar.room().participants[0]?.streamUrl);
  await expect.poll(() => [live(amal), live(omar)]).toEqual([1, 1]);
  expect(omar.room()).toMatchObject({ status: 'active', callType: 'video' });
});
