import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll } from 'vitest';

import { startBackend, type BackendOptions } from '../../backend/server';

/** A server of the test's own, whose database it may look into. */
export async function ownServer(
  options: Pick<BackendOptions, 'codeWaitSeconds'> = {},
) {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const server = await startBackend({ folder, ...options });
  afterAll(async () => {
    await server.stop();
    rmSync(folder, { recursive: true, force: true });
  });
  return server;
}
