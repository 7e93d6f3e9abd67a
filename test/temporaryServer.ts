import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { startBackend, type BackendOptions } from '../backend/server';

/** A server whose data goes when it stops. */
export async function startTemporaryServer(
  options: Omit<BackendOptions, 'folder'> = {},
) {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const server = await startBackend({ ...options, folder });
  return {
    ...server,
    async stop() {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
