import { expect } from 'vitest';

const MIB = 1 << 20;

/** Prints one figure beside its limit; above it the test fails when it ends. */
export function within(
  name: string,
  figure: number,
  limit: number,
  unit = '×',
) {
  const rounded = Number(figure.toPrecision(3));
  console.info(`${name}: ${rounded} ${unit} (at most ${limit})`);
  expect.soft(figure, name).toBeLessThanOrEqual(limit);
}

/** The same for figures that must not be too small. */
export function atLeast(
  name: string,
  figure: number,
  limit: number,
  unit = '×',
) {
  const rounded = Number(figure.toPrecision(3));
  console.info(`${name}: ${rounded} ${unit} (at least ${limit})`);
  expect.soft(figure, name).toBeGreaterThanOrEqual(limit);
}

/** One hiccup of the machine doesn't change it. */
export function middleOf(figures: number[]): number {
  const sorted = [...figures].sort((a, b) => a - b);
  return sorted[Math.floor(figures.length / 2)] ?? 0;
}

/** The middle of several runs. */
export async function median(
  runs: number,
  job: () => unknown,
): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run += 1) {
    const since = performance.now();
    await job();
    times.push(performance.now() - since);
  }
  return middleOf(times);
}

/**
 * How many times as fast as another way to do the same. They take turns, so that
 * the machine is as busy for both.
 */
export async function speedBeside(
  runs: number,
  other: () => unknown,
  job: () => unknown,
): Promise<number> {
  const ratios: number[] = [];
  for (let run = 0; run < runs; run += 1)
    ratios.push((await median(1, other)) / (await median(1, job)));
  return middleOf(ratios);
}

/** Memory that the process takes on top while the job runs, at its highest. */
export async function peakMiB(job: () => Promise<unknown>): Promise<number> {
  const before = process.memoryUsage().rss;
  let peak = before;
  const look = () => (peak = Math.max(peak, process.memoryUsage().rss));
  const timer = setInterval(look, 2);
  await job();
  look();
  clearInterval(timer);
  return (peak - before) / MIB;
}
