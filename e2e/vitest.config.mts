import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    root: 'e2e',
    include: ['**/*.test.ts'],
    globalSetup: ['./globalSetup.ts'],
    // For a slow machine with other work; who is quick waits for none of it.
    testTimeout: 240_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 40_000 } },
    // Several browsers at once on a small machine make everybody late.
    maxWorkers: 3,
  },
});
