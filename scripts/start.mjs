// npm start: everything that a person needs to try the application.
// npm run dev (--dev): the same with live reload.
import { spawn } from 'node:child_process';
import { once } from 'node:events';

import { startServer, stopServer } from './server.mjs';
import { localKey, serveApplication } from './serve.mjs';
import {
  buildForBrowser,
  installPackages,
  root,
  step,
  tool,
} from './steps.mjs';

const port = Number(process.env.PORT ?? 8081);
const backendPort = Number(process.env.BACKEND_PORT ?? 54321);
const backendUrl = `http://127.0.0.1:${backendPort}`;
const dev = process.argv.includes('--dev');

let server, bundler, ending;

async function end(message) {
  if (ending) return;
  ending = true;
  if (message) console.error(message);
  bundler?.kill();
  if (server) await stopServer(server);
  process.exit(message ? 1 : 0);
}
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => end());

try {
  await installPackages();
  const folder = dev ? undefined : await buildForBrowser();

  // Where links to people lead.
  process.env.BROWSER_BUILD_URL = `http://127.0.0.1:${port}`;
  server = startServer(
    process.argv.slice(2).filter((word) => word !== '--dev'),
  );
  server.on('exit', () => end('The local server has stopped.'));
  await step('local server started', () => once(server, 'message'));

  if (dev) {
    bundler = spawn(
      tool('expo'),
      ['start', '--web', '--localhost', '--port', String(port)],
      {
        cwd: root,
        stdio: 'inherit',
        env: {
          ...process.env,
          EXPO_NO_TELEMETRY: '1',
          EXPO_PUBLIC_SUPABASE_URL: backendUrl,
          EXPO_PUBLIC_SUPABASE_ANON_KEY: localKey,
        },
      },
    );
    bundler.on('exit', () => end());
  } else {
    const { url } = await serveApplication({ folder, port, backendUrl });
    console.log(`
Wendral is at ${url}
Open it in two browser profiles for two phones. Type any phone number:
the sign-in code appears here. Ctrl+C ends everything.
`);
  }
} catch (error) {
  end(
    error.code === 'EADDRINUSE'
      ? `Port ${port} is taken. End the other program or set PORT to another number.`
      : error.message,
  );
}
