import { expect, test } from 'vitest';

import { placeAfterDrag } from './sheetPlaces';

test.each([
  ['expanded', 0.5, 900, null],
  ['expanded', 100, 0, 'expanded'],
  ['expanded', 130, 0, 'collapsed'],
  ['expanded', 20, 601, 'collapsed'],
  ['expanded', 691, 0, 'closed'],
  ['collapsed', 500, 0, 'collapsed'],
  ['collapsed', 470, 0, 'expanded'],
  ['collapsed', 590, -501, 'expanded'],
  ['collapsed', 680, 0, 'collapsed'],
  ['collapsed', 610, 701, 'closed'],
  ['collapsed', 691, 0, 'closed'],
] as const)(
  'an %s sheet let go at %d with speed %d comes to rest: %s',
  (began, at, speed, place) => {
    const sheet = { wasExpanded: began === 'expanded', at, speed };
    expect(placeAfterDrag({ ...sheet, drop: 600, collapsedHeight: 300 })).toBe(
      place,
    );
  },
);
