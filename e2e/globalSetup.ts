import type { TestProject } from 'vitest/node';

import { findBrowser } from '../scripts/browser.mjs';
import { serveApplication } from '../scripts/serve.mjs';
import { buildForBrowser } from '../scripts/steps.mjs';
import startServer from '../test/globalSetup';

declare module 'vitest' {
  export interface ProvidedContext {
    appUrl: string;
  }
}

/** One server and one served build of today's sources for all scenarios. */
export default async function setup(project: TestProject) {
  process.env.BROWSER_PATH = await findBrowser();
  const folder = await buildForBrowser();
  const stopServer = await startServer(project);
  const application = await serveApplication({
    folder,
    port: 0,
    backendUrl: project.getProvidedContext().backendUrl,
  });
  project.provide('appUrl', application.url);
  // The server runs in here, and leads links to people there.
  process.env.BROWSER_BUILD_URL = application.url;
  return async () => {
    application.close();
    await stopServer();
  };
}
