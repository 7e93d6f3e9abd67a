// npm test: everything that CI runs. The last line counts all runners together.
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { findBrowser } from './browser.mjs';
import { buildForAndroidPhone } from './build.mjs';
import { checkKotlin } from './kotlin.mjs';
import {
  buildForBrowser,
  cache,
  installPackages,
  run,
  step,
  tool,
} from './steps.mjs';

const total = { passed: 0, failed: 0 };

/** One check that passes or fails as a whole. */
async function check(name, job) {
  try {
    await (name ? step(name, job) : job());
    total.passed += 1;
    return true;
  } catch (error) {
    total.failed += 1;
    console.error(error.message);
    return false;
  }
}

/** A run of many tests; each counts. */
async function tests(name, args, env) {
  const report = join(cache, `${args.join('-').replace(/\W+/g, '-')}.json`);
  rmSync(report, { force: true });
  const reporters = [
    '--reporter=dot',
    // Only what a failed test printed helps to understand it.
    '--silent=passed-only',
    '--reporter=json',
    `--outputFile.json=${report}`,
  ];
  let wentWell = true;
  try {
    await step(name, () =>
      run(tool('vitest'), ['run', ...args, ...reporters], {
        env: { NO_COLOR: '1', ...env },
      }),
    );
  } catch (error) {
    console.error(error.message);
    wentWell = false;
  }
  const { numPassedTests, numFailedTests } = existsSync(report)
    ? JSON.parse(readFileSync(report, 'utf8'))
    : { numPassedTests: 0, numFailedTests: 0 };
  total.passed += numPassedTests;
  // A run fails without a failed test too: over a file that can't be loaded, or
  // an error that nobody caught.
  total.failed += wentWell ? 0 : Math.max(numFailedTests, 1);
}

/** What the tests run, beside the checks that need no build. */
async function builds() {
  const hasPage = await check(undefined, buildForBrowser);
  await check(undefined, buildForAndroidPhone);
  return hasPage;
}

try {
  await installPackages();
  const browser = await findBrowser();

  const [hasPage] = await Promise.all([
    builds(),
    check('types', () => run(tool('tsc'), ['--noEmit'])),
    check('types of the server functions', () =>
      run(tool('tsc'), ['--noEmit', '-p', 'supabase/functions']),
    ),
    check(undefined, checkKotlin),
    check('lint', () => run(tool('eslint'), ['.', '--max-warnings', '0'])),
    check('layout of the code', () =>
      run(tool('prettier'), ['--check', '.', '--log-level', 'warn'], {
        advice: 'Run: npm run format',
      }),
    ),
    check('layers and circles', () =>
      run(process.execPath, ['scripts/check-layers.mjs']),
    ),
  ]);
  await tests('logic', []);
  if (hasPage)
    await tests('scenarios in the browser', ['-c', 'e2e/vitest.config.mts'], {
      BROWSER_PATH: browser,
    });
} catch (error) {
  total.failed += 1;
  console.error(error.message);
}

console.log(`${total.passed} passed, ${total.failed} failed`);
process.exit(total.failed > 0 ? 1 : 0);
