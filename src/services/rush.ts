import { retryDelay } from '../utils/retryDelay';

const between = (leastMs: number, mostMs: number): number =>
  leastMs + Math.random() * (mostMs - leastMs);

/**
 * Whoever was sent away with many others comes back at a chance time: each time
 * the same, as it is the others who fill the server and not this phone.
 */
export const pauseInRush = (): number => between(5_000, 20_000);

/** For what can wait until everybody has their messages again. */
export const pauseForOthers = (): number => between(20_000, 50_000);

/** For what nobody misses: by then all that matters is back. */
export const pauseUntilCalm = (): number => between(60_000, 240_000);

/** After a sign that news are missing: by then those on their way have come. */
export const pauseForNews = (): number => between(5_000, 60_000);

/** For whoever hears what happens: only by asking they learn whether it was all. */
export const pauseBetweenLooks = (): number => between(180_000, 300_000);

/** The server says so in words alone. */
export const isRush = (words: unknown): boolean =>
  /^(ClientJoinRateLimitReached|ConnectionRateLimitReached|Too many messages per second)/.test(
    String(words),
  );

/** By then a thousand phones are back. */
const RUSH_MS = 120_000;
let turnedAwayAt = -Infinity;

/** With such a refusal the server mostly ends the connection as well. */
export function noteTurnedAway(): void {
  turnedAwayAt = performance.now();
}

export const isInRush = (): boolean =>
  performance.now() - turnedAwayAt < RUSH_MS;

/** The longest wait is as much as somebody takes who looks at the screen. */
const LONGEST_AFTER = 4;

/** Before the next try to connect. */
export const reconnectAfterMs = (tries: number): number =>
  isInRush() ? pauseInRush() : retryDelay(Math.min(tries, LONGEST_AFTER));
