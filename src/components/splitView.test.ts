import { expect, test } from 'vitest';

import { isSplitLayout, splitChatWidth, splitListWidth } from './splitView';

// [width, height], then list and chat width, or null for one pane
test.each<[number, number, [number, number] | null]>([
  [800, 1280, [320, 480]],
  [1280, 800, [420, 860]],
  [1000, 700, [380, 620]],
  [600, 500, [320, 280]],
  [844, 600, [321, 523]],
  [599, 900, null],
  [900, 499, null],
  [412, 915, null],
])('a window of %i × %i', (width, height, panes) => {
  expect(isSplitLayout(width, height)).toBe(panes !== null);
  const chat = splitChatWidth(width, height);
  expect(chat).toBe(panes?.[1] ?? width);
  if (panes) expect(splitListWidth(width)).toBe(panes[0]);
});
