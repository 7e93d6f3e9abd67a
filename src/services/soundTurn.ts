/** Whoever plays or records right now, and how that ends. */
let holder: (() => void) | null = null;

/**
 * One thing at a time makes sound or listens: a voice message, a recording, a
 * video, a call. `giveUp` ends it when another one begins. Call the returned
 * function when it has ended by itself.
 */
export function takeSound(giveUp: () => void): () => void {
  const before = holder;
  holder = giveUp;
  before?.();
  return () => {
    if (holder === giveUp) holder = null;
  };
}
