import { expect, test, vi } from 'vitest';

import { screenCapture } from '../platform/screenCapture';
import { holdScreenshotBlock } from './useScreenshotBlock';

test('screenshots stay blocked until the last screen lets go', () => {
  let isBlocked = false;
  vi.spyOn(screenCapture, 'setPrevented').mockImplementation((isPrevented) => {
    isBlocked = isPrevented;
  });
  const leaveArea = holdScreenshotBlock();
  const leaveChat = holdScreenshotBlock();
  leaveChat();
  expect(isBlocked).toBe(true);
  holdScreenshotBlock()();
  expect(isBlocked).toBe(true);
  leaveArea();
  expect(isBlocked).toBe(false);
});
