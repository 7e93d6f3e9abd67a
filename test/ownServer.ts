import { afterAll } from 'vitest';

import { startTemporaryServer } from './temporaryServer';

/** A server of the test's own, whose database it may look into. */
export async function ownServer(options: { codeWaitSeconds?: number } = {}) {
  const server = await startTemporaryServer(options);
  afterAll(() => server.stop());
  return server;
}
