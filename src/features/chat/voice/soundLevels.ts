import { WAVEFORM_BUCKETS } from '../../../media/voiceNote';

/** For a recording of which no loudness is known. */
const FLAT = Array<number>(WAVEFORM_BUCKETS).fill(0);
const HIGHEST = 22;
const LOWEST = 3;
const PITCH = 4;
const STROKE = 2.4;

/** Where there is room. */
export const BARS_WIDTH = WAVEFORM_BUCKETS * PITCH;

export type SoundBarsProps = {
  levels: number[];
  /** How many bars were heard. */
  heard: number;
  heardColor: string;
  color: string;
};

/** How loud a recording is from part to part, 0 to 100. */
export const levelsOf = (waveform: number[] | null | undefined): number[] =>
  waveform?.length ? waveform : FLAT;

/** A bar counts as heard from its middle on. `part`: 0 to 1. */
export const barsHeard = (part: number, levels: number[]): number =>
  Math.floor(part * levels.length + 0.5);

/** Lines from the middle up and down, all in one path. */
function linesFor(levels: number[], from: number, to: number): string {
  let path = '';
  for (let bar = from; bar < to; bar += 1) {
    const height = Math.max(LOWEST, ((levels[bar] ?? 0) / 100) * HIGHEST);
    const half = (height - STROKE) / 2;
    path += `M${(bar + 0.5) * PITCH} ${HIGHEST / 2 - half}v${2 * half}`;
  }
  return path;
}

/** What is drawn: a picture that fills its width, and one path or two. */
export function drawingOf({ levels, heard, ...colors }: SoundBarsProps) {
  const line = { strokeWidth: STROKE, strokeLinecap: 'round' } as const;
  const { length } = levels;
  return {
    frame: {
      width: '100%',
      height: HIGHEST,
      viewBox: `0 0 ${length * PITCH} ${HIGHEST}`,
      preserveAspectRatio: 'none',
    },
    paths: [
      { from: heard, to: length, stroke: colors.color },
      { from: 0, to: heard, stroke: colors.heardColor },
    ]
      .filter(({ from, to }) => from < to)
      .map(({ from, to, stroke }) => ({
        ...line,
        stroke,
        d: linesFor(levels, from, to),
      })),
  };
}
