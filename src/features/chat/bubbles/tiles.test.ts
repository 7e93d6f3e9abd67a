import { expect, test } from 'vitest';

import { documentType } from './documentType';
import { tileNote } from './tileNote';
import { tileSize } from './tileSize';

test.each([
  [4000, 3000, 260, 195],
  [1080, 1920, 191, 340],
  [100, 80, 120, 120],
  [3000, 300, 260, 120],
])('a picture of %i × %i takes %i × %i', (width, height, w, h) => {
  expect(tileSize({ width, height })).toEqual({ width: w, height: h });
});

type Facts = Parameters<typeof tileNote>[0];

test.each<[what: string, Partial<Facts>, note: string | null]>([
  ['is here', { isHere: true }, null],
  ["can't be read", { isHere: true, isUnreadable: true }, 'unreadable'],
  ['is being fetched', {}, 'loading'],
  ['may not come by itself', { fetching: 'waitsForTap' }, 'waitsForTap'],
  ["didn't come", { fetching: 'failed' }, 'tapRetry'],
  ['has left the server', { fetching: 'failed', isGone: true }, 'gone'],
  [
    'has left the server but not this phone',
    { isHere: true, isGone: true },
    null,
  ],
  ['is asked for although it was gone', { isGone: true }, 'loading'],
  ['is still being sent to here', { isAnnounced: false }, 'loading'],
  ['takes long to be sent', { isAnnounced: false, isLate: true }, 'onItsWay'],
  ['is being sent from here', { isHere: true, status: 'sending' }, 'sending'],
  ["didn't go out", { isHere: true, status: 'failed' }, 'tapRetry'],
])('a picture that %s', (_, facts, note) => {
  expect(
    tileNote({
      isAnnounced: true,
      isHere: false,
      status: 'read',
      isLate: false,
      isGone: false,
      fetching: 'running',
      ...facts,
    }),
  ).toBe(note);
});

test('the end of its name tells what a document is', () => {
  const names = ['report.PDF', 'archive.tar.gz', 'README', 'notes.md', null];
  const types = names.map(documentType);
  expect(types.map(({ badge }) => badge)).toEqual([
    'PDF',
    'ZIP',
    null,
    null,
    null,
  ]);
  expect(types.map(({ icon }) => icon)).toEqual([
    'document-text',
    'file-tray-full',
    'attach',
    'document',
    'attach',
  ]);
});
