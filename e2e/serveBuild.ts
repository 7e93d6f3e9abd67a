import { inject } from 'vitest';

import { serveApplication } from '../scripts/serve.mjs';
import { buildForBrowser } from '../scripts/steps.mjs';

/** Today's application at an address of its own, on the tests' server. */
export const serveBuild = async () =>
  serveApplication({
    folder: await buildForBrowser(),
    port: 0,
    backendUrl: inject('backendUrl'),
  });
