import { expect, test, vi } from 'vitest';

import { useNetworkStore } from '../../store/networkStore';
import { useCallStore } from '../callStore';
import { QualityWatch } from './qualityWatch';
import { tuneVideoEncoding } from './videoCodecs';

/** Sends a voice or a picture as it is told. */
function senderOf(kind: 'audio' | 'video') {
  let parameters = { encodings: [{}] };
  return {
    track: { kind },
    getParameters: () => structuredClone(parameters),
    setParameters: async (next: typeof parameters) => {
      parameters = next;
    },
  };
}

test('sends little by satellite, also of a picture that joins, and then as before', async () => {
  vi.useFakeTimers();
  const senders = [senderOf('audio')];
  const connection = {
    getSenders: () => senders,
    getStats: async () => new Map(),
  } as unknown as RTCPeerConnection;
  const sent = async () => {
    await vi.advanceTimersByTimeAsync(3_000);
    return senders.map((sender) => sender.getParameters().encodings[0]);
  };
  const peer = {
    userId: 'omar',
    displayName: 'Omar',
    avatarUrl: null,
    conversationId: 'chat',
  };
  const usual = { maxBitrate: 2_500_000, maxFramerate: 30 };
  const watch = new QualityWatch({
    peer,
    isCaller: true,
    tuneVideo: () => tuneVideoEncoding(connection, usual),
  });
  const { setSatellite } = useNetworkStore.getState();
  useCallStore.getState().startCall({ peer, callType: 'audio' });

  setSatellite(true);
  watch.start(connection);
  expect(await sent()).toEqual([{ maxBitrate: 14_000 }]);
  expect(useCallStore.getState().lowData).toBe(true);

  senders.push(senderOf('video'));
  useCallStore.getState().setCallType('video');
  expect((await sent())[1]).toEqual({
    maxBitrate: 120_000,
    maxFramerate: 12,
    scaleResolutionDownBy: 3,
  });

  setSatellite(false);
  expect(await sent()).toEqual([
    { maxBitrate: 40_000 },
    { ...usual, scaleResolutionDownBy: 1 },
  ]);
  expect(useCallStore.getState().lowData).toBe(false);
  watch.stop();
  vi.useRealTimers();
});
