// npm run build:web and npm run build:android
import { rmSync } from 'node:fs';
import { join } from 'node:path';

import {
  buildForBrowser,
  expoEnvironment,
  installPackages,
  root,
  run,
  step,
  tool,
} from './steps.mjs';

/** The application's script for Android, as Hermes runs it. */
export function buildForAndroid() {
  return step('Android bundle built', () =>
    run(
      tool('expo'),
      ['export', '-p', 'android', '--output-dir', 'dist/android'],
      {
        env: expoEnvironment,
      },
    ),
  );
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
