import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { root, run, tool } from '../../scripts/steps.mjs';

/** What Gradle makes the application of. */
export const autolinking = (command: string) =>
  run(tool('expo-modules-autolinking'), [command, '-p', 'android', '--json']);

function* sourcesIn(folder: string, fileName: RegExp): Generator<string> {
  if (!existsSync(folder)) return;
  for (const file of readdirSync(folder, { recursive: true }))
    if (fileName.test(String(file)))
      yield readFileSync(join(folder, String(file)), 'utf8');
}

const lock = readFileSync(join(root, 'package-lock.json'), 'utf8');
const packages = Object.keys(JSON.parse(lock).packages);

/** The native sources for Android of React Native and its packages. */
export function* androidSources(
  packageName: RegExp,
  fileName: RegExp,
): Generator<string> {
  for (const path of packages.filter((path) => packageName.test(path)))
    for (const place of ['android/src/main', 'ReactAndroid/src/main'])
      yield* sourcesIn(join(root, path, place), fileName);
}

type Linked = { modules: { projects: { sourceDir: string }[] }[] };

/** Those of Expo's packages and the application's own, as far as they are linked. */
export async function linkedSources(fileName: RegExp): Promise<string[]> {
  const { modules } = JSON.parse(await autolinking('resolve')) as Linked;
  return modules
    .flatMap(({ projects }) => projects)
    .flatMap(({ sourceDir }) => [
      ...sourcesIn(join(sourceDir, 'src/main'), fileName),
    ]);
}
