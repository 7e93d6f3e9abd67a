import { expect, test } from 'vitest';

import { buildWaveform, meteringToAmplitude } from './voiceNote';

test('levels become bars, however many there are', () => {
  const levels = [undefined, NaN, -160, -60, -30, 0, 5];
  expect(levels.map(meteringToAmplitude)).toEqual([0, 0, 0, 0, 0.5, 1, 1]);

  expect(buildWaveform([])).toEqual(Array(48).fill(0));
  const rising = Array.from({ length: 96 }, (_, index) => index / 100);
  expect(buildWaveform(rising)).toEqual(
    Array.from({ length: 48 }, (_, bar) => 2 * bar + 1),
  );
  expect(buildWaveform([0.1, 0.9])).toEqual([
    ...Array(24).fill(10),
    ...Array(24).fill(90),
  ]);
});
