import { files } from './files';
import { phoneSound } from './phoneSound';
import type { Recorder } from './recorder.types';

const LEVEL_EVERY_MS = 100;
/** At 128 kbit a second. */
const BYTES_A_MS = 16;

async function beginToRecord() {
  const { AudioModule, RecordingPresets } = await import('expo-audio');
  const { android, ...preset } = RecordingPresets.HIGH_QUALITY!;
  const opened = new AudioModule.AudioRecorder({
    ...preset,
    ...android,
    isMeteringEnabled: true,
  });
  const letOthersPlay = phoneSound.quietOthers();
  function release(): void {
    opened.release();
    letOthersPlay();
  }
  try {
    await opened.prepareToRecordAsync();
    opened.record();
    return { opened, release };
  } catch (error) {
    // Otherwise the microphone would stay taken.
    release();
    throw error;
  }
}

/**
 * The package pauses what still records when somebody leaves. While it is stopping,
 * which takes a moment, that would end the application.
 */
function pause(opened: { pause: () => void }): void {
  try {
    opened.pause();
  } catch {
    // It has ended by itself.
  }
}

/** The system's own recorder, which writes into the cache. */
export const recorder: Recorder = {
  async startAsync(uri, onLost) {
    const { opened, release } = await beginToRecord();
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
        pause(opened);
        await opened.stop();
        return opened.uri;
      } finally {
        release();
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
