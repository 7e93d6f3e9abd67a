import { expect, test } from 'vitest';

import type { StatusAuthor } from '../status';
import { feedItems, keyOfItem } from './feedItems';
import { kindOfWords } from './kindOfWords';
import { ringArcs } from './ringArcs';

const author = (authorId: string, unseen: number): StatusAuthor => ({
  authorId,
  authorName: authorId,
  avatarUrl: null,
  statuses: [],
  latestAt: '',
  unseen,
});

test.each([
  ['known', [], 'mine empty'],
  ['loading', [], 'mine loading'],
  ['failed', [], 'mine failed'],
  [
    'known',
    [
      author('amal', 0),
      author('omar', 1),
      author('lina', 0),
      author('noor', 2),
    ],
    'mine h:recentUpdates a:omar a:noor h:viewedUpdates a:amal a:lina',
  ],
] as const)(
  '%s: news come first, each group in its order',
  (state, authors, keys) => {
    const items = feedItems({ mine: [], authors: [...authors], state });
    expect(items.map(keyOfItem).join(' ')).toBe(keys);
  },
);

test.each([
  ['😀', 'emoji'],
  ['?', 'emoji'],
  ['ع', 'emoji'],
  ['a', 'text'],
  ['7', 'text'],
  ['_', 'text'],
  ['❤️', 'text'],
  ['👍🏽', 'text'],
  ['😀😀', 'text'],
])('%s alone is shared as %s', (words, kind) => {
  expect(kindOfWords(words)).toBe(kind);
});

/** Where a line's arcs begin and end, in degrees clockwise from the top. */
function degrees(line: string): number[][] {
  return line
    .split('M')
    .slice(1)
    .map((arc) => {
      const points = arc.split(/A\S+ \S+ 0 0 1 /).map((point) => {
        const [x = 0, y = 0] = point.split(' ').map(Number);
        return (Math.atan2(x - 29, 29 - y) * 180) / Math.PI;
      });
      return [points[0], points.at(-1)].map((angle = 0) =>
        Math.round((angle + 360) % 360),
      );
    });
}

test('a ring has an arc for each status, and the last ones are new', () => {
  const ring = (count: number, unseen: number) => {
    const { seen, unseen: fresh } = ringArcs({ size: 58, count, unseen });
    return { seen: degrees(seen), fresh: degrees(fresh) };
  };
  expect(ring(0, 0)).toEqual({ seen: [[0, 0]], fresh: [] });
  expect(ring(4, 1)).toEqual({
    seen: [
      [0, 78],
      [90, 168],
      [180, 258],
    ],
    fresh: [[270, 348]],
  });
  const many = ring(40, 5);
  expect([many.seen.length, many.fresh.length]).toEqual([25, 5]);
  expect(ring(3, 9).fresh).toHaveLength(3);
});
