declare global {
  var longestFrame: number;
}

/** Runs in the page: notes the longest frame from now on, in milliseconds. */
export function watchFrames(): void {
  let longest = 0;
  let last = performance.now();
  const next = (now: number) => {
    globalThis.longestFrame = longest = Math.max(longest, now - last);
    last = now;
    requestAnimationFrame(next);
  };
  requestAnimationFrame(next);
}

/** Runs in the page: which part of the frames is missing from now on. */
export async function missingFrames(forMs: number): Promise<number> {
  const nextFrame = () => new Promise<number>(requestAnimationFrame);
  const since = await nextFrame();
  let missing = 0;
  let drawn = 0;
  for (let last = since; last < since + forMs; drawn += 1) {
    const now = await nextFrame();
    // One and a half are too late for the next.
    missing += Math.max(0, Math.round((now - last) / (1_000 / 60)) - 1);
    last = now;
  }
  return missing / (missing + drawn);
}
