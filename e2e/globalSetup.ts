import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import type { TestProject } from 'vitest/node';

import { startBackend } from '../backend/server';
import { serveApplication } from '../scripts/serve.mjs';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
    backendUrl: string;
  }
}

/** One server and one served build for all scenarios. */
export default async function setup(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const backend = await startBackend({ folder });
  const application = await serveApplication({
    folder: fileURLToPath(new URL('../dist/web', import.meta.url)),
    port: 0,
    backendUrl: backend.url,
  });
  project.provide('appUrl', application.url);
  project.provide('backendUrl', backend.url);
  return async () => {
    application.close();
    await backend.stop();
    rmSync(folder, { recursive: true, force: true });
  };
}
