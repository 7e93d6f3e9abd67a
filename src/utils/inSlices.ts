import { restInFront } from './restInFront';

/** Leaves half of a frame to the screen. */
const SLICE_MS = 8;

/**
 * Gives the items one after another, for work that takes long all together, and
 * lets the screen go on now and then.
 */
export async function* inSlices<Item>(items: Iterable<Item>) {
  let since = performance.now();
  let isLong = false;
  for (const item of items) {
    yield item;
    if (performance.now() - since < SLICE_MS) continue;
    isLong = true;
    await restInFront(0);
    since = performance.now();
  }
  // Whoever does much has much to pass on.
  if (isLong) await restInFront(0);
}
