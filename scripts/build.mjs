// npm run build:web and npm run build:android
import { cpSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { compileForHermes } from './hermes.mjs';
import {
  applicationSources,
  buildForBrowser,
  collectLicenses,
  expoEnvironment,
  installPackages,
  keepBuilt,
  root,
  run,
  step,
  tool,
} from './steps.mjs';

/** The application's script for Android, as Hermes runs it. */
export async function buildForAndroid(env = {}) {
  const folder = join(root, 'dist/android');
  await step('Android bundle built', () =>
    run(tool('expo'), ['export', '-p', 'android', '--output-dir', folder], {
      env: { ...expoEnvironment, ...env },
    }),
  );
  cpSync(await collectLicenses(), folder, { recursive: true });
}

/** Stands in the script of the tests until a phone starts it for a server. */
export const testServer = {
  EXPO_PUBLIC_SUPABASE_URL: 'http://server.test',
  EXPO_PUBLIC_SUPABASE_ANON_KEY: 'sb_publishable_test',
  EXPO_PUBLIC_VIDEO_SITE: 'http://server.test/videos',
  EXPO_PUBLIC_VIDEO_STILLS: 'http://server.test/videos',
};

/**
 * The application's script for Android as text, which a phone in a test can run.
 * Gradle makes it in the same way and hands it to the same compiler.
 */
export async function buildForAndroidPhone() {
  const folder = await keepBuilt(
    'androidPhone',
    [...applicationSources, 'test/androidPhone/script'],
    (folder) =>
      step('application built for Android', async () => {
        const script = join(folder, 'index.js');
        await run(
          tool('expo'),
          [
            ...['export:embed', '--platform', 'android', '--dev', 'false'],
            ...['--entry-file', 'test/androidPhone/script/index.ts'],
            ...['--minify', 'false', '--bundle-output', script],
          ],
          { env: { ...expoEnvironment, ...testServer } },
        );
        await compileForHermes(script);
      }),
  );
  return join(folder, 'index.js');
}

/** The project that Android's own tools build, made anew from app.json. */
export function generateAndroidProject() {
  return step('Android project generated', () => {
    rmSync(join(root, 'android'), { recursive: true, force: true });
    return run(tool('expo'), ['prebuild', '-p', 'android', '--no-install'], {
      env: expoEnvironment,
    });
  });
}

if (process.argv[1]?.endsWith('build.mjs')) {
  try {
    await installPackages();
    if (process.argv[2] === 'android') await buildForAndroid();
    else await buildForBrowser();
  } catch (error) {
    console.error(error.message);
    process.exit(1);
  }
}
