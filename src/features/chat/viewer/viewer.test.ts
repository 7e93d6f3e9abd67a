/*
 * Checks the viewer's arithmetic with plain numbers and draws nothing: zooming, paging, pulling a
 * picture away, play times and the type a document is opened with. The zoom cases share one page
 * and a wide picture, which at 2.5 times its size overflows the page sideways but not in height.
 */
import { expect, test } from 'vitest';

import { isPackage, openingType } from './openDocument';
import { dragged, isPulledAway, nextPage } from './paging';
import { playTime } from './playTime';
import {
  doubleTapped,
  fitted,
  pinched,
  type Pose,
  reachOf,
  rubber,
  settled,
  WHOLE,
} from './zoom';

const page = { width: 400, height: 800 };
/** Whole, it is 400 × 200. */
const wide = fitted({ width: 1_000, height: 500 }, page);
/**
 * Counts as 400 × 800, so at scale 2 it can move by 200 and 400.
 */
const unknown = fitted(null, page);

test('what lies between two fingers stays there while they move', () => {
  const grip = { x: 100, y: -50 };
  const fingers = { x: 60, y: 80 };
  const start = { scale: 1.5, x: 20, y: -10 };
  const pose = pinched(start, grip, fingers, 2);
  // Turns a place on the page into a point of the unscaled picture. Both sides give about (53.3,
  // -26.7): 80 / 1.5 before, 160 / 3 after.
  const under = (at: typeof grip, { scale, x, y }: Pose) => [
    (at.x - x) / scale,
    (at.y - y) / scale,
  ];
  expect(pose.scale).toBe(3);
  expect(under(fingers, pose)).toEqual(under(grip, start));
  // 1.5 × 100 is held at 6.5, and 1.5 × 0.01 is raised to 0.7.
  expect(pinched(start, grip, grip, 100).scale).toBe(6.5);
  expect(pinched(start, grip, grip, 0.01).scale).toBe(0.7);
});

test.each<[what: string, picture: typeof page, held: Pose, rests: Pose]>([
  ['too small', wide, { scale: 0.8, x: 30, y: 9 }, WHOLE],
  ['too large', wide, { scale: 6, x: 0, y: 0 }, { scale: 5, x: 0, y: 0 }],
  [
    'moved too far',
    wide,
    { scale: 2.5, x: -900, y: 70 },
    { scale: 2.5, x: -300, y: 0 },
  ],
  [
    'of unknown size',
    unknown,
    { scale: 2, x: 900, y: -900 },
    { scale: 2, x: 200, y: -400 },
  ],
])('a picture that is %s comes to rest', (_, picture, held, rests) => {
  expect(settled(held, picture, page)).toEqual(rests);
});

test('a double tap enlarges around the finger, or shows all again', () => {
  const tap = (x: number, y: number, pose = WHOLE) =>
    doubleTapped(pose, { x, y }, wide, page);
  expect(tap(0, 0)).toMatchObject({ scale: 2.5 });
  expect(tap(100, 0)).toMatchObject({ x: -150 });
  // -298.5 is just within the reach of 300. In height the reach is 0, and clamping to its negative
  // end leaves -0, which toEqual tells apart from 0.
  expect(tap(199, 90)).toEqual({ scale: 2.5, x: -298.5, y: -0 });
  expect(tap(50, 50, { scale: 4.2, x: 10, y: 0 })).toEqual(WHOLE);
});

test('beyond an edge a finger draws a third as far', () => {
  // The reach is 300 sideways and 0 in height, so 330 becomes 300 + 30 / 3.
  const { x, y } = reachOf(wide, page, 2.5);
  expect([rubber(290, x), rubber(330, x), rubber(-330, x)]).toEqual([
    290, 310, -310,
  ]);
  expect(rubber(30, y)).toBe(10);
  expect(dragged(-0.3, { first: 0, last: 3 })).toBeCloseTo(-0.1);
  // Counted in pages: 0.6 beyond the last page shows as 0.2.
  expect(dragged(3.6, { first: 0, last: 3 })).toBeCloseTo(3.2);
});

test.each<[what: string, position: number, speed: number, to: number]>([
  ['a slow finger that went a little way stays', 5.3, 0.2, 5],
  ['one that went further turns', 5.5, 0.1, 6],
  ['a quick one turns at once', 5.1, 2, 6],
  ['one that changed its mind stays', 5.6, -2, 5],
  ['however far, it turns one page', 3.2, -9, 4],
])('%s', (_, position, speed, to) => {
  expect(nextPage(5, position, speed, { first: 0, last: 7 })).toBe(to);
  // With a single page there is nowhere to turn, whatever the speed.
  expect(nextPage(5, position, speed, { first: 5, last: 5 })).toBe(5);
});

// Distance counts in both directions; speed can replace it, or undo it when it points back.
test.each([
  [0.05, 0.1, false],
  [0.3, 0, true],
  [-0.3, 0, true],
  [0.05, 2, true],
  [0.3, -2, false],
])('pulled by %d at speed %d, a picture goes: %s', (pull, speed, goes) => {
  expect(isPulledAway(pull, speed)).toBe(goes);
});

test.each([
  [9.9, '0:09'],
  [75, '1:15'],
  [3_725, '1:02:05'],
  [NaN, '0:00'],
])('%d seconds of a video read as %s', (seconds, text) => {
  expect(playTime(seconds)).toBe(text);
});

// A name ending in .APK decides under a general type, whatever its case; "apk" elsewhere in a name
// doesn't.
test.each([
  ['application/octet-stream', 'Tool.APK', true],
  ['application/vnd.android.package-archive', null, true],
  ['application/pdf', 'apk.pdf', false],
  ['', null, false],
])('%s named %s is installed: %s', (mimeType, fileName, installs) => {
  const document = { mimeType, fileName };
  expect(isPackage(document)).toBe(installs);
  expect(openingType(document)).toBe(
    installs
      ? 'application/vnd.android.package-archive'
      : mimeType || 'application/octet-stream',
  );
});
