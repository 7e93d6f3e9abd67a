import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import type { Answers } from './answers';

/** A second and a half of somebody who speaks softly. */
export function audio(cache: string): Answers {
  const recording = join(cache, 'recording.m4a');
  return {
    classes: {
      AudioRecorder: {
        functions: {
          record: () => writeFileSync(recording, 'sound'),
          getStatus: () => ({ metering: -20 }),
        },
        properties: {
          uri: () => pathToFileURL(recording).href,
          currentTime: () => 1.5,
        },
      },
    },
  };
}
