import type { SteadyClock } from './steadyClock.types';

/** A page has no other that outlives it. */
export const steadyClock: SteadyClock = { now: () => Date.now() };
