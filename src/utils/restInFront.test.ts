import { expect, test, vi } from 'vitest';

import { setAppVisibility } from '../platform/appState.node';
import { restInFront } from './restInFront';

test('a rest ends with its time, or as soon as nobody looks', async () => {
  vi.useFakeTimers();
  const rested = vi.fn();
  void restInFront(1_000).then(rested);
  await vi.advanceTimersByTimeAsync(999);
  expect(rested).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(rested).toHaveBeenCalledOnce();

  // From here on no timer runs.
  const interrupted = restInFront(1_000);
  setAppVisibility('background');
  await interrupted;
  await restInFront(1_000);
});
