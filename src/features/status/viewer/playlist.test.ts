import { expect, test } from 'vitest';

import type { Status } from '../status';
import { type Playlist, refreshed, turned, without } from './playlist';

const now = new Date('2027-01-02T12:00:00Z');

/** Shared at this minute; "a" and "b" have been there for a day. */
const statusOf = (id: string): Status => ({
  id,
  authorId: 'sara',
  authorName: 'Sara',
  kind: 'text',
  content: id,
  mediaUrl: null,
  mediaPath: null,
  createdAt: `2027-01-01T12:0${id.charCodeAt(0) - 97}:00Z`,
  expiresAt: `2027-01-02T${id < 'c' ? '11' : '13'}:00:00Z`,
  audience: 'everyone',
  pollQuestion: null,
  pollOptions: null,
  overlays: [],
});

/** "c[d]e": these three, with "d" shown. */
function read(text: string): Playlist {
  const at = text.indexOf('[');
  const letters = text.replace(/[[\]]/g, '');
  return {
    statuses: [...letters].map(statusOf),
    at: at === -1 ? letters.length : at,
  };
}
function write(playlist: Playlist | null): string {
  if (!playlist) return 'over';
  return playlist.statuses
    .map(({ id }, place) => (place === playlist.at ? `[${id}]` : id))
    .join('');
}

test.each([
  ['one more', refreshed(read('c[d]e'), read('cdef').statuses), 'c[d]ef'],
  ['the shown one gone', refreshed(read('c[d]e'), read('ce').statuses), 'c[e]'],
  ['those before gone', refreshed(read('cd[e]'), read('e').statuses), '[e]'],
  ['nothing after it', refreshed(read('cd[e]'), read('cd').statuses), 'cd'],
  ['onward', turned(read('[c]de'), 1, now), 'c[d]e'],
  ['back', turned(read('c[d]e'), -1, now), '[c]de'],
  ['past the end', turned(read('cd[e]'), 1, now), 'over'],
  ['past what is over', turned(read('[a]bcd'), 1, now), 'a[c]d'],
  ['back to what is over', turned(read('ab[c]'), -1, now), 'over'],
  ['deleted in the middle', without(read('c[d]e'), 'd'), 'c[e]'],
  ['deleted at the end', without(read('cd[e]'), 'e'), 'c[d]'],
  ['deleted behind it', without(read('c[d]e'), 'c'), '[d]e'],
  ['deleted alone', without(read('[c]'), 'c'), 'over'],
])('%s', (_, playlist, expected) => {
  expect(write(playlist)).toBe(expected);
});
