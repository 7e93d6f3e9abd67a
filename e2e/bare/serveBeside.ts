import { cpSync, renameSync } from 'node:fs';
import { join } from 'node:path';

import { inject } from 'vitest';

import { serveApplication } from '../../scripts/serve.mjs';
import {
  buildForBrowser,
  expoEnvironment,
  keepBuilt,
  root,
  run,
  tool,
} from '../../scripts/steps.mjs';

const SOURCES = ['e2e/bare/src', 'src/platform', 'package-lock.json'];

export const buildBare = (platform: 'web' | 'android'): Promise<string> =>
  keepBuilt(`bare-${platform}`, SOURCES, (folder: string) =>
    run(tool('expo'), ['export', '-p', platform, '--output-dir', folder], {
      env: expoEnvironment,
      cwd: join(root, 'e2e/bare'),
    }),
  );

/**
 * Today's application, and at /bare.html the bare one. From one address, so that
 * both read the same data.
 */
export async function serveBeside() {
  const bare = await buildBare('web');
  const application = await buildForBrowser();
  const folder = join(root, 'dist/beside');
  cpSync(bare, folder, { recursive: true });
  renameSync(join(folder, 'index.html'), join(folder, 'bare.html'));
  cpSync(application, folder, { recursive: true });
  return serveApplication({
    folder,
    port: 0,
    backendUrl: inject('backendUrl'),
  });
}
