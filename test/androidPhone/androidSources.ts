import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { root } from '../../scripts/steps.mjs';

const lock = readFileSync(join(root, 'package-lock.json'), 'utf8');
const packages = [
  ...Object.keys(JSON.parse(lock).packages),
  ...readdirSync(join(root, 'modules')).map((name) => `modules/${name}`),
];

/** The native sources for Android: the application's own and its packages'. */
export function* androidSources(
  packageName: RegExp,
  fileName: RegExp,
): Generator<string> {
  for (const path of packages)
    for (const place of ['android/src/main', 'ReactAndroid/src/main']) {
      const folder = join(root, path, place);
      if (!packageName.test(path) || !existsSync(folder)) continue;
      for (const file of readdirSync(folder, { recursive: true }))
        if (fileName.test(String(file)))
          yield readFileSync(join(folder, String(file)), 'utf8');
    }
}
