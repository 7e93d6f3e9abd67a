import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { startBackend, type BackendOptions } from '../backend/server';

/** Tests sign in by the thousand, all from this machine. */
const MANY = 1_000_000;
const signInSettings = {
  codeWaitSeconds: 0,
  codesAnHour: MANY,
  signIns: MANY,
  verifications: MANY,
};

/** A server whose data goes when it stops. */
export async function startTemporaryServer({
  signIn,
  ...options
}: Omit<BackendOptions, 'folder'> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const server = await startBackend({
    ...options,
    signIn: { ...signInSettings, ...signIn },
    // Once an hour they would change what a test is just looking at.
    rareJobs: false,
    folder,
  });
  return {
    ...server,
    async stop() {
      await server.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
