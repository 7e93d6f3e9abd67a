import { retryDelay } from '../utils/retryDelay';

const LEAST_MS = 5_000;
const MOST_MS = 20_000;

/**
 * Whoever was sent away with many others comes back at a chance time: each time
 * the same, as it is the others who fill the server and not this phone.
 */
export const pauseInRush = (): number =>
  LEAST_MS + Math.random() * (MOST_MS - LEAST_MS);

/** The server says so in words alone. */
export const isRush = (words: unknown): boolean =>
  /^(ClientJoinRateLimitReached|ConnectionRateLimitReached|Too many messages per second)/.test(
    String(words),
  );

/** As much as somebody waits who looks at the screen. */
const LONGEST_AFTER = 4;
let wasTurnedAway = false;

/** With the refusal the server mostly ends the connection as well. */
export function noteTurnedAway(): void {
  wasTurnedAway = true;
}

/** Before the next try to connect. */
export function reconnectAfterMs(tries: number): number {
  if (!wasTurnedAway) return retryDelay(Math.min(tries, LONGEST_AFTER));
  wasTurnedAway = false;
  return pauseInRush();
}
