// npm run bench: every bench.ts of the project, one after another.
import { findBrowser } from './browser.mjs';
import { installPackages, run, tool } from './steps.mjs';

try {
  await installPackages();
  await run(
    tool('vitest'),
    ['run', '-c', 'test/bench.config.mts', ...process.argv.slice(2)],
    { show: true, env: { BROWSER_PATH: await findBrowser() } },
  );
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
