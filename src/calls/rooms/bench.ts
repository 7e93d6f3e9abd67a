import { setTimeout as sleep } from 'node:timers/promises';

import { test, vi } from 'vitest';

import { newChatPhone } from '../../../test/chatPhone';
import { middleOf, within } from '../../../test/measure';

vi.mock('../../services/permissions', () => ({
  ensureCallPermissions: async () => true,
}));

const RUNS = 5;
/** From a phone to the server, or back. */
const WAY_MS = 150;

/** Signals are slow, and the first offer of each connection gets lost. */
async function newPerson(name: string) {
  await newChatPhone(name);
  const { fetch: ask = fetch } = phone;
  phone.fetch = async (...request) => {
    await sleep(WAY_MS);
    const answer = await ask(...request);
    await sleep(WAY_MS);
    return answer;
  };
  const { RoomLink } = await import('./roomLink');
  const { take } = RoomLink.prototype;
  const disturbed = new WeakSet();
  RoomLink.prototype.take = function (signal) {
    if (signal.type === 'offer' && !disturbed.has(this)) disturbed.add(this);
    else setTimeout(() => take.call(this, signal), WAY_MS);
  };
  const { RoomManager } = await import('./RoomManager');
  const { useRoomStore } = await import('./roomStore');
  const heard = () =>
    useRoomStore
      .getState()
      .participants.filter(({ userId, streamUrl }) => userId && streamUrl);
  return { RoomManager, heard };
}

test('four people on a bad line soon hear each other', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const people: Awaited<ReturnType<typeof newPerson>>[] = [];
  for (const name of ['amal', 'omar', 'rana', 'sami'])
    people.push(await newPerson(name));
  const times: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const roomId = await people[0]!.RoomManager.createLinkRoom('audio');
    const since = performance.now();
    for (const { RoomManager } of people) RoomManager.join(roomId);
    await vi.waitUntil(() => people.every(({ heard }) => heard().length === 3));
    times.push((performance.now() - since) / 1_000);
    for (const { RoomManager } of people) RoomManager.leave();
  }
  within(
    'from the tap until all four hear each other',
    middleOf(times),
    6,
    's',
  );
});
