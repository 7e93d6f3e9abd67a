import type { ReturnCover } from './returnCover.types';

/** A page goes on in the background, and is locked before anybody comes back. */
export const returnCover: ReturnCover = {
  setUp: () => undefined,
  holdOff: () => () => undefined,
  lift: () => () => undefined,
};
