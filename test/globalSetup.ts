import type { TestProject } from 'vitest/node';

import { startTemporaryServer } from './temporaryServer';

declare module 'vitest' {
  export interface ProvidedContext {
    backendUrl: string;
  }
}

/** One server for all tests; they keep apart by their own people. */
export default async function setup(project: TestProject) {
  const backend = await startTemporaryServer();
  project.provide('backendUrl', backend.url);
  return () => backend.stop();
}
