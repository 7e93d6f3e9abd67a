import { expect, test } from 'vitest';

import type { CallQualityRecord } from './administration';
import { barsOf, readingOf } from './readings';

test.each([
  [
    [0, 0],
    [4, 4],
  ],
  [
    [0, 5, 10],
    [4, 52, 100],
  ],
])('bars of %j are %j high', (counts, heights) => {
  expect(barsOf(counts)).toEqual(heights);
});

const good: CallQualityRecord = {
  id: '1',
  createdAt: '2026-03-01T12:00:00Z',
  username: null,
  callType: 'audio',
  direction: 'incoming',
  durationSeconds: 65,
  avgRttMs: null,
  avgLossPct: 0.4,
  jitterMs: null,
  poorPct: 19,
  reconnects: 0,
  videoFreezes: 3,
  avgFps: null,
  avgHeight: null,
  relayed: false,
  network: null,
  appVersion: null,
  rating: null,
  issues: [],
};
const video = { callType: 'video', videoFreezes: 0 };

test.each<[Partial<CallQualityRecord>, string, string, boolean]>([
  [{}, 'Voice call · 1:05', 'lost sound 0.4% · direct', false],
  [
    { rating: 2, durationSeconds: 3600 },
    'Voice call · 60:00  ★★☆☆☆',
    'lost sound 0.4% · direct',
    true,
  ],
  [
    { ...video, avgRttMs: 48, avgHeight: 720, avgFps: 29.8, network: 'WIFI' },
    'Video call · 1:05',
    'delay 48 ms · lost sound 0.4% · 0 freezes · 720p 30 fps · direct · WIFI',
    false,
  ],
  [
    { ...video, videoFreezes: 1, reconnects: 1, relayed: true, rating: 3 },
    'Video call · 1:05  ★★★☆☆',
    'lost sound 0.4% · 1 reconnect · 1 freeze · via relay',
    true,
  ],
  [{ poorPct: 20 }, 'Voice call · 1:05', 'lost sound 0.4% · direct', true],
  [{ avgLossPct: 5 }, 'Voice call · 1:05', 'lost sound 5% · direct', true],
])('a call with %j', (changes, title, measured, hadTrouble) => {
  expect(readingOf({ ...good, ...changes })).toMatchObject({
    title,
    measured,
    hadTrouble,
  });
});

test('names what people said of a call, and who', () => {
  const call = { ...good, issues: ['echo', 'hum'], username: 'amal' };
  expect(readingOf(call)).toMatchObject({
    issues: 'Echo, hum',
    source: expect.stringMatching(/^1 Mar 2026.* · incoming · @amal · \?$/),
  });
});
