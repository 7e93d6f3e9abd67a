import { expect, test } from 'vitest';

import { CallQualityTracker, shouldAskForRating } from './callQuality';
import { readStatistics, type Report, sampleOf } from './media/callStatistics';

const pair = (currentRoundTripTime?: number): Report => ({
  id: 'pair',
  type: 'candidate-pair',
  state: 'succeeded',
  nominated: true,
  localCandidateId: 'own',
  currentRoundTripTime,
});
const voice = (packetsLost: number, packetsReceived: number): Report => ({
  type: 'inbound-rtp',
  kind: 'audio',
  packetsLost,
  packetsReceived,
  jitter: 0.02,
});

/** The sample after one with 100 packets, none of them lost. */
const measure = (...reports: Report[]) =>
  sampleOf(readStatistics(reports), { lost: 0, received: 100 });

test.each([
  ['a quick line', pair(0.25), voice(3, 197), 'good'],
  ['an unknown time', pair(), voice(0, 200), 'good'],
  ['a slow line', pair(0.5), voice(0, 200), 'fair'],
  ['a very slow line', pair(0.51), voice(0, 200), 'poor'],
  ['a few lost packets', pair(0.1), voice(8, 192), 'fair'],
  ['many lost packets', pair(0.1), voice(9, 191), 'poor'],
  ['counts that went back', pair(0.1), voice(-5, 110), 'good'],
  ['a line that fell silent', pair(0.1), voice(0, 100), 'poor'],
])('%s', (_, way, heard, grade) =>
  expect(measure(way, heard).grade).toBe(grade),
);

test('the first sample of a call has lost nothing', () => {
  const statistics = readStatistics([pair(0.1), voice(50, 50)]);
  expect(sampleOf(statistics, null)).toMatchObject({
    grade: 'good',
    lossPct: 0,
  });
});

test('sums a call up, and asks about it after trouble', () => {
  const tracker = new CallQualityTracker();
  expect(tracker.summary()).toBeNull();
  const relay = { id: 'own', type: 'local-candidate', candidateType: 'relay' };
  const picture = {
    type: 'inbound-rtp',
    kind: 'video',
    framesPerSecond: 20,
    frameHeight: 720,
    freezeCount: 2,
    totalFreezesDuration: 1.26,
  };
  tracker.add(measure(pair(0.1), voice(0, 200)));
  tracker.add(measure(pair(0.301), voice(10, 190), relay, picture));
  const summary = tracker.summary()!;
  expect(summary).toEqual({
    avgRttMs: 201,
    maxRttMs: 301,
    avgLossPct: 5,
    maxLossPct: 10,
    jitterMs: 20,
    poorPct: 50,
    reconnects: 0,
    videoFreezes: 2,
    videoFreezeSeconds: 1.3,
    avgFps: 20,
    avgHeight: 720,
    relayed: true,
  });
  expect(shouldAskForRating(summary, 14, 0)).toBe(false);
  expect(shouldAskForRating(summary, 15, 0.9)).toBe(true);
  const fine = { ...summary, avgLossPct: 4.9, poorPct: 19.9, videoFreezes: 2 };
  expect(shouldAskForRating(fine, 15, 0.5)).toBe(false);
  expect(shouldAskForRating(fine, 15, 0.4)).toBe(true);
  const dropped = { ...fine, reconnects: 1 };
  expect(shouldAskForRating(dropped, 15, 0.9)).toBe(true);
});
