import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import type { TestProject } from 'vitest/node';

import { startBackend } from '../backend/server';

declare module 'vitest' {
  export interface ProvidedContext {
    backendUrl: string;
  }
}

/** One server for all tests; they keep apart by their own people. */
export default async function setup(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
  const backend = await startBackend({ folder });
  project.provide('backendUrl', backend.url);
  return async () => {
    await backend.stop();
    rmSync(folder, { recursive: true, force: true });
  };
}
