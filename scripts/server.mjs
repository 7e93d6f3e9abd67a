// npm run server: the local server alone.
import { spawn } from 'node:child_process';

import { installPackages, root } from './steps.mjs';

/** Sends a message once it answers. */
export function startServer(args = process.argv.slice(2)) {
  return spawn(
    process.execPath,
    ['--import', 'tsx', 'backend/main.ts', ...args],
    {
      cwd: root,
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    },
  );
}

if (process.argv[1]?.endsWith('server.mjs')) {
  await installPackages();
  startServer().on('exit', (code) => process.exit(code ?? 1));
}
