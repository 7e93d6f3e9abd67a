/** It is sent by itself then. */
export const MAX_VOICE_NOTE_MS = 300_000;
/** Bars in the picture of a voice message. */
export const WAVEFORM_BUCKETS = 48;

/** Decibels that stand for silence. */
const SILENCE = -60;

/** From 0 to 1. */
export function meteringToAmplitude(decibels: number | undefined): number {
  if (decibels === undefined || Number.isNaN(decibels)) return 0;
  return Math.min(1, Math.max(0, 1 - decibels / SILENCE));
}

/** How loud each part was, from 0 to 100: its loudest moment counts. */
export function buildWaveform(amplitudes: number[]): number[] {
  const step = amplitudes.length / WAVEFORM_BUCKETS;
  return Array.from({ length: WAVEFORM_BUCKETS }, (_, bar) => {
    const first = Math.floor(bar * step);
    const end = Math.max(first + 1, Math.floor((bar + 1) * step));
    return Math.round(100 * Math.max(0, ...amplitudes.slice(first, end)));
  });
}
