/** However busy the page is. */
const LONGEST_MS = 500;

export const whenIdle = (): Promise<void> =>
  new Promise((resolve) => {
    // Not every browser can tell.
    if (!('requestIdleCallback' in globalThis)) return resolve();
    requestIdleCallback(() => resolve(), { timeout: LONGEST_MS });
  });
