import { expect, test, vi } from 'vitest';

import { isCallSignal } from './callSignals';
import { isRoomSignal } from './rooms/roomSignals';

const candidate = 'candidate:1 1 udp 1 127.0.0.1 9 typ host';

test.each([
  [{ candidate, sdpMid: '0', sdpMLineIndex: 0 }, true],
  [{ candidate, sdpMLineIndex: 0 }, true],
  [{ candidate, sdpMid: 0, sdpMLineIndex: 0 }, false],
  [{ candidate, sdpMid: '0', sdpMLineIndex: '0' }, false],
  [{ candidate: 1, sdpMid: '0', sdpMLineIndex: 0 }, false],
  [null, false],
])('nobody can hand a phone what it would fail on: %o', (named, isTaken) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const ice = { candidate: named, callId: 'call', from: 'omar', to: 'amal' };
  expect(isCallSignal({ ...ice, kind: 'ice' })).toBe(isTaken);
  expect(isRoomSignal({ ...ice, type: 'ice' })).toBe(isTaken);
});
