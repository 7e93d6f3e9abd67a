// Installing what the tests need beyond Node.js, where Debian's tools can.
import { existsSync } from 'node:fs';

import { run, step } from './steps.mjs';

export const canInstall = () =>
  existsSync('/usr/bin/apt-get') && process.getuid?.() === 0;

export const install = (name, packages) =>
  step(`${name} installed`, async () => {
    await run('apt-get', ['update']);
    await run(
      'apt-get',
      [
        'install',
        '-y',
        '--no-install-recommends',
        // Another program may be installing something just now.
        ...['-o', 'DPkg::Lock::Timeout=300'],
        ...packages,
      ],
      {
        env: { DEBIAN_FRONTEND: 'noninteractive' },
        advice: `Install these by hand: ${packages.join(' ')}`,
      },
    );
  });
