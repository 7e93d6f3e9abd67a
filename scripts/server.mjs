// npm run server: the local server alone.
import { spawn } from 'node:child_process';
import { once } from 'node:events';

import { installPackages, root } from './steps.mjs';

/** How long it may take to close its database. */
const PATIENCE_MS = 3000;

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

/** Ends it also when it hangs and hears nothing: what it confirmed is safe. */
export async function stopServer(server) {
  if (server.exitCode !== null || server.signalCode !== null) return;
  const impatience = setTimeout(() => server.kill('SIGKILL'), PATIENCE_MS);
  server.kill();
  await once(server, 'exit');
  clearTimeout(impatience);
}

if (process.argv[1]?.endsWith('server.mjs')) {
  await installPackages();
  const server = startServer();
  for (const signal of ['SIGINT', 'SIGTERM'])
    process.on(signal, () => void stopServer(server));
  server.on('exit', (code) => process.exit(code ?? 1));
}
