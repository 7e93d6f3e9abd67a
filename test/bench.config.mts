import { defineConfig } from 'vitest/config';

import base from '../vitest.config.mts';

export default defineConfig({
  ...base,
  test: {
    ...base.test,
    include: [
      '{src,backend,supabase,e2e}/**/bench.ts',
      'src/sync/trouble.test.ts',
    ],
    env: { SEED: process.env.SEED ?? `${Math.floor(Math.random() * 1e6)}` },
    // Each begins as a fresh start does.
    isolate: true,
    // Side by side they would measure each other.
    fileParallelism: false,
    testTimeout: 600_000,
  },
});
