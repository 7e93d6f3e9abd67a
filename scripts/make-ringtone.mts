// Composes what a phone plays for a call: npx tsx scripts/make-ringtone.mts
import { mkdir, writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

const RATE = 16_000;
const STEP_S = 0.15;
/** Half tones above the A of 880 Hz; a dot is a rest. */
const MELODY = '-5 2 -1 2 7 . 4 . -3 4 0 4 9 . 7 .'.split(' ');
const SECONDS = MELODY.length * STEP_S + 0.8;

/** A bar of wood struck softly: its overtones die away first. */
const PARTIALS = [
  { times: 1, loudness: 1, lasts: 0.4 },
  { times: 2, loudness: 0.25, lasts: 0.2 },
  { times: 4, loudness: 0.12, lasts: 0.07 },
];

const struck = (pitch: number, s: number) =>
  Math.min(1, s / 0.004) *
  PARTIALS.reduce(
    (sum, { times, loudness, lasts }) =>
      sum +
      loudness *
        Math.exp(-s / lasts) *
        Math.sin(2 * Math.PI * pitch * times * s),
    0,
  );

const wave = Array.from({ length: Math.round(SECONDS * RATE) }, (_, index) => {
  const now = index / RATE;
  const ending = Math.min(1, (SECONDS - now) / 0.2);
  const sounding = MELODY.map((note, step) => {
    const since = now - step * STEP_S;
    if (note === '.' || since < 0) return 0;
    return struck(880 * 2 ** (Number(note) / 12), since);
  });
  return ending * sounding.reduce((sum, value) => sum + value, 0);
});

const loudest = wave.reduce(
  (most, value) => Math.max(most, Math.abs(value)),
  0,
);
const samples = Int16Array.from(wave, (value) =>
  Math.round((value / loudest) * 0.85 * 32_767),
);

const header = Buffer.alloc(44);
header.write('RIFF', 0);
header.writeUInt32LE(36 + samples.byteLength, 4);
header.write('WAVEfmt ', 8);
header.writeUInt32LE(16, 16);
header.writeUInt16LE(1, 20); // Plain samples,
header.writeUInt16LE(1, 22); // one channel,
header.writeUInt32LE(RATE, 24);
header.writeUInt32LE(RATE * 2, 28);
header.writeUInt16LE(2, 32);
header.writeUInt16LE(16, 34); // 16 bits each.
header.write('data', 36);
header.writeUInt32LE(samples.byteLength, 40);

const folder = fileURLToPath(new URL('../assets/sounds', import.meta.url));
await mkdir(folder, { recursive: true });
await writeFile(
  `${folder}/ringtone.wav`,
  Buffer.concat([header, Buffer.from(samples.buffer)]),
);
