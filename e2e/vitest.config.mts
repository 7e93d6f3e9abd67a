import { defineConfig } from 'vitest/config';

import { patience } from '../test/patience.mts';

export default defineConfig({
  test: {
    root: 'e2e',
    include: ['**/*.test.ts'],
    globalSetup: ['./globalSetup.ts'],
    ...patience,
    // Several browsers at once on a small machine make everybody late.
    maxWorkers: 3,
  },
});
