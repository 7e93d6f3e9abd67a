/**
 * For a slow machine with other work; who is quick waits for none of it. Tests
 * set limits of their own only where they need more.
 */
export const patience = {
  testTimeout: 900_000,
  hookTimeout: 900_000,
  expect: { poll: { timeout: 240_000 } },
};
