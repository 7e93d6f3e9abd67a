import { expect, test } from 'vitest';

import {
  readChecklistContent,
  readEventContent,
  readPollContent,
} from './itemContents';

test('no card has more lines than somebody can type', () => {
  const endless = `Where?${'\n'.repeat(30_000)}${'👨‍👩‍👧\u2028'.repeat(30_000)}`;
  const content = JSON.stringify({
    question: endless,
    title: endless,
    location: endless,
    options: [endless, { id: 'b', label: endless }],
  });
  const { question, options } = readPollContent(content);
  const { title, location } = readEventContent(content);
  const list = readChecklistContent(content);
  const shown = [
    [question, 240],
    [list.title, 240],
    [title, 160],
    [location, 240],
    ...options.map(({ label }) => [label, 120] as const),
  ] as const;
  for (const [text, longest] of shown) {
    expect(text).toMatch(/^Where\?( 👨‍👩‍👧)+ ?$/u);
    expect(text.length).toBeLessThanOrEqual(longest);
    expect(text.length).toBeGreaterThan(longest - 10);
  }
});
