import { expect, test, vi } from 'vitest';

import { useCallStore } from '../../../calls/callStore';
import { RoomManager } from '../../../calls/rooms/RoomManager';
import { useRoomStore } from '../../../calls/rooms/roomStore';
import { startGroupCall } from './openRoom';

const router = vi.hoisted(() => ({ push: vi.fn() }));
vi.mock('expo-router', () => ({ router }));
vi.mock('expo-router/react-navigation', () => ({}));

test('nobody is rung for by whoever is in another call, or in this one already', async () => {
  const ring = vi.spyOn(RoomManager, 'startGroupCall');
  useCallStore.setState({ status: 'active' });
  await startGroupCall('harbour', 'audio', 'Harbour');
  expect(router.push).not.toHaveBeenCalled();

  useCallStore.setState({ status: 'idle' });
  useRoomStore.getState().setJoining({
    roomId: 'room',
    callType: 'audio',
    title: 'Harbour',
    conversationId: 'harbour',
  });
  await startGroupCall('harbour', 'audio', 'Harbour');
  expect(router.push).toHaveBeenCalledExactlyOnceWith('/room/room');
  expect(ring).not.toHaveBeenCalled();
});
