import {
  AudioSampleSink,
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  type InputAudioTrack,
  MP4,
  Mp4OutputFormat,
  OGG,
  Output,
  WEBM,
} from 'mediabunny';

import { loudness } from './loudness';
import type { Recorded } from './recorder.types';

export type RecordingOrder = {
  recording: Blob;
  /** Nobody knows how loud it was. */
  isFound: boolean;
};
export type FinishedRecording = Recorded & { file: ArrayBuffer };

const LEVEL_EVERY_SECONDS = 0.1;
/** Of a long recording only so many moments are listened to. */
const MOST_LEVELS = 480;

async function readLevels(
  track: InputAudioTrack,
  duration: number,
): Promise<number[]> {
  if (!(await track.canDecode())) return [];
  const every = Math.max(LEVEL_EVERY_SECONDS, duration / MOST_LEVELS);
  const count = Math.ceil(duration / every);
  const times = Array.from({ length: count }, (_, index) => index * every);
  const levels: number[] = [];
  const plane = { planeIndex: 0, format: 'f32-planar' } as const;
  for await (const sound of new AudioSampleSink(track).samplesAtTimestamps(
    times,
  )) {
    if (!sound) continue;
    const waves = new Float32Array(sound.allocationSize(plane) / 4);
    sound.copyTo(waves, plane);
    sound.close();
    levels.push(loudness(waves));
  }
  return levels;
}

/**
 * A browser writes a recording in pieces, as it comes. Phones can't jump in such a
 * file, so its sound is put into a plain one, as it is. Null: it has no sound.
 */
export async function finishRecording({
  recording,
  isFound,
}: RecordingOrder): Promise<FinishedRecording | null> {
  const input = new Input({
    source: new BlobSource(recording),
    formats: [MP4, WEBM, OGG],
  });
  const track = await input.getPrimaryAudioTrack();
  const duration = (await track?.computeDuration()) ?? 0;
  if (!track || duration === 0) return null;
  const target = new BufferTarget();
  const conversion = await Conversion.init({
    input,
    output: new Output({
      format: new Mp4OutputFormat({ fastStart: 'in-memory' }),
      target,
    }),
    showWarnings: false,
  });
  const [levels] = await Promise.all([
    isFound ? readLevels(track, duration) : [],
    conversion.execute(),
  ]);
  const { buffer: file } = target;
  return file && { durationMs: Math.round(duration * 1000), levels, file };
}
