import { fileURLToPath } from 'node:url';

import type { TestProject } from 'vitest/node';

import { serveApplication } from '../scripts/serve.mjs';
import startServer from '../test/globalSetup';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
  }
}

/** One server and one served build for all scenarios. */
export default async function setup(project: TestProject) {
  const stopServer = await startServer(project);
  const application = await serveApplication({
    folder: fileURLToPath(new URL('../dist/web', import.meta.url)),
    port: 0,
    backendUrl: project.getProvidedContext().backendUrl,
  });
  project.provide('appUrl', application.url);
  return async () => {
    application.close();
    await stopServer();
  };
}
