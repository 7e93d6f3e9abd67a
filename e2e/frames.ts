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
