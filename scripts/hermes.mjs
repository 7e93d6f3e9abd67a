// The compiler that comes with the engine of Android's React Native.
import { join } from 'node:path';

import { root, run } from './steps.mjs';

const folders = { linux: 'linux64-bin', darwin: 'osx-bin', win32: 'win64-bin' };

/** Fails with what the engine doesn't understand. */
export const compileForHermes = (script) =>
  run(
    join(
      root,
      'node_modules/hermes-compiler/hermesc',
      folders[process.platform],
      'hermesc',
    ),
    ['-w', '-O0', '-emit-binary', '-out', `${script}.hbc`, script],
  );
