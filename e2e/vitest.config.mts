import { defineConfig } from 'vitest/config';

import { patience } from '../test/patience.mts';

export default defineConfig({
  test: {
    root: 'e2e',
    include: ['**/*.test.ts'],
    globalSetup: ['./globalSetup.ts'],
    ...patience,
    // Pages live for seconds here: their WebAssembly never earns a second compiling.
    env: { BROWSER_FLAGS: '--js-flags=--liftoff-only' },
    // Several browsers at once on a small machine make everybody late.
    maxWorkers: 3,
  },
});
