import { defineConfig } from 'vitest/config';

import base from '../vitest.config.mts';

export default defineConfig({
  ...base,
  test: {
    ...base.test,
    include: ['{src,backend,supabase,e2e}/**/bench.ts'],
    // Side by side they would measure each other.
    fileParallelism: false,
    testTimeout: 600_000,
  },
});
