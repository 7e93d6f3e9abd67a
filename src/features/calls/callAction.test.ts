import { afterEach, expect, test, vi } from 'vitest';

import { CallManager } from '../../calls/CallManager';
import { useCallStore } from '../../calls/callStore';
import { RoomManager } from '../../calls/rooms/RoomManager';
import { useRoomStore } from '../../calls/rooms/roomStore';
import { callDevice } from '../../platform/callDevice';
import { actOnCall, actOnRoom } from './callAction';

const router = vi.hoisted(() => ({ push: vi.fn(), replace: vi.fn() }));
vi.mock('expo-router', () => ({ router }));
vi.mock('expo-router/react-navigation', () => ({}));

afterEach(() => vi.restoreAllMocks());

test.each([
  ['answer', 'acceptCall'],
  ['decline', 'declineFromNotification'],
  ['hangup', 'hangUp'],
] as const)(
  "only the phone's own button can %s a call, a link shows it",
  async (action, deed) => {
    vi.spyOn(callDevice, 'isOwnLink').mockImplementation((s) => s === 'own');
    const done = vi.spyOn(CallManager, deed).mockReturnValue(undefined!);
    useCallStore.getState().receiveIncoming({
      callType: 'audio',
      callId: 'ring',
      peer: {
        userId: 'omar',
        displayName: 'Omar',
        avatarUrl: null,
        conversationId: 'chat',
      },
    });
    const call = { conversationId: 'chat', invitationId: 'ring' };
    for (const seal of [undefined, '', 'guessed']) {
      await actOnCall({ action, seal }, call);
      expect(router.replace).toHaveBeenLastCalledWith('/call/incoming/chat');
    }
    expect(done).not.toHaveBeenCalled();
    await actOnCall({ action, seal: 'own' }, call);
    expect(done).toHaveBeenCalledOnce();
  },
);

test("only the phone's own button leaves a group call, and no other one", () => {
  vi.spyOn(callDevice, 'isOwnLink').mockImplementation((s) => s === 'own');
  const leave = vi.spyOn(RoomManager, 'leave').mockReturnValue();
  useRoomStore.getState().setJoining({
    roomId: 'room',
    callType: 'audio',
    title: 'Harbour',
    conversationId: null,
  });
  actOnRoom({ action: 'hangup', seal: 'guessed' }, 'room');
  expect(router.replace).toHaveBeenLastCalledWith('/room/room');
  actOnRoom({ action: 'hangup', seal: 'own' }, 'earlier');
  expect(leave).not.toHaveBeenCalled();
  actOnRoom({ action: 'hangup', seal: 'own' }, 'room');
  expect(leave).toHaveBeenCalledOnce();
});
