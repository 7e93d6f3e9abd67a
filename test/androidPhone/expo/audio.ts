/*
 * Stands in for the phone's recorder: recording writes a real file into the cache folder, while
 * length and loudness are fixed values. All recorders from one call share that file and one flag.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import type { Answers } from './answers';

/** A second and a half of somebody who speaks softly. */
export function audio(cache: string): Answers {
  const recording = join(cache, 'recording.m4a');
  let isRecording = false;
  return {
    classes: {
      AudioRecorder: {
        functions: {
          record() {
            writeFileSync(recording, 'sound');
            isRecording = true;
          },
          pause() {
            isRecording = false;
          },
          stop() {
            // Pause has to come first: record, pause, stop passes, but record, stop throws.
            if (isRecording)
              throw new Error('Whoever leaves now ends the application');
          },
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
