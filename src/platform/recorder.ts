import type { AudioRecorder } from 'expo-audio';

import { files } from './files';
import type { Recorder } from './recorder.types';

const LEVEL_EVERY_MS = 100;
/** At 128 kbit a second. */
const BYTES_A_MS = 16;

async function beginToRecord(): Promise<AudioRecorder> {
  const { AudioModule, RecordingPresets } = await import('expo-audio');
  const { android, ...preset } = RecordingPresets.HIGH_QUALITY!;
  const opened = new AudioModule.AudioRecorder({
    ...preset,
    ...android,
    isMeteringEnabled: true,
  });
  try {
    await opened.prepareToRecordAsync();
    opened.record();
    return opened;
  } catch (error) {
    // Otherwise the microphone would stay taken.
    opened.release();
    throw error;
  }
}

/** The system's own recorder, which writes into the cache. */
export const recorder: Recorder = {
  async startAsync(uri, onLost) {
    const opened = await beginToRecord();
    const levels: number[] = [];
    opened.addListener('recordingStatusUpdate', ({ hasError }) => {
      if (hasError) onLost();
    });
    const timer = setInterval(() => {
      const { metering } = opened.getStatus();
      if (metering !== undefined) levels.push(metering);
    }, LEVEL_EVERY_MS);
    let ended: Promise<string | null> | undefined;
    async function stop(): Promise<string | null> {
      clearInterval(timer);
      try {
        await opened.stop();
        return opened.uri;
      } finally {
        opened.release();
      }
    }
    const end = () => (ended ??= stop());
    return {
      duration: () => opened.currentTime * 1000,
      finish() {
        const durationMs = Math.round(opened.currentTime * 1000);
        void end();
        return {
          durationMs,
          levels,
          async makeAsync() {
            const file = await end();
            if (!file) throw new Error('The recorder made no file');
            await files.moveAsync(file, uri);
          },
        };
      },
      async discardAsync() {
        const made = await end();
        if (made) await files.removeAsync(made);
      },
    };
  },
  /** Nobody can read what the system's recorder hasn't closed. */
  async recoverAsync(uri) {
    const info = await files.infoAsync(uri);
    return (
      info && { durationMs: Math.round(info.size / BYTES_A_MS), levels: [] }
    );
  },
  removeAsync: files.removeAsync,
};
