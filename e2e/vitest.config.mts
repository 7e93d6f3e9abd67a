import { availableParallelism, loadavg } from 'node:os';

import { defineConfig } from 'vitest/config';

import { patience } from '../test/patience.mts';

/** Others work on this machine, too, such as a second run of the tests. */
const isBusy = (loadavg()[0] ?? 0) > 2 * availableParallelism();

export default defineConfig({
  test: {
    root: 'e2e',
    include: ['**/*.test.ts'],
    globalSetup: ['./globalSetup.ts'],
    ...patience,
    // Pages live for seconds here: their WebAssembly never earns a second compiling.
    env: { BROWSER_FLAGS: '--js-flags=--liftoff-only' },
    // Several browsers at once on a small machine make everybody late: a call that
    // gets no processor for seconds is lost, as it would be without a network.
    maxWorkers: isBusy ? 1 : 3,
  },
});
