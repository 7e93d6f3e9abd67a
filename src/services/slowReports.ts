import { appState } from '../platform/appState';
import { reportError } from './crashReporter';
import { knowsServerTime, serverNow } from './serverClock';

const MAX_REPORTS = 6;
const SAME_KIND_EVERY_MS = 600_000;
const TICK_MS = 1_000;
const SHORTEST_FREEZE_MS = 1_500;
/** Longer gaps mean that the phone slept. */
const LONGEST_FREEZE_MS = 60_000;
const STARTING_MS = 20_000;

let reports = 0;
const lastReportAt = new Map<string, number>();

/** Reports work whose delay a person felt. */
export function reportSlow(
  kind: string,
  elapsedMs: number,
  thresholdMs: number,
  detail = '',
): void {
  if (!(elapsedMs >= thresholdMs) || reports >= MAX_REPORTS) return;
  const last = lastReportAt.get(kind);
  if (last !== undefined && Date.now() - last < SAME_KIND_EVERY_MS) return;
  lastReportAt.set(kind, Date.now());
  reports += 1;
  const ending = detail ? ` (${detail})` : '';
  reportError(new Error(`${kind} took ${Math.round(elapsedMs)}ms${ending}`), {
    where: 'slow',
  });
}

/** How old a time of the server is by its own clock; null while unknown. */
export function deliveryDelay(serverTime: string): number | null {
  const delay = serverNow().getTime() - Date.parse(serverTime);
  return knowsServerTime() && !Number.isNaN(delay) ? delay : null;
}

const running = new Map<string, number>();
const finishedAt = new Map<string, number>();

/** Names background work, so that a freeze can be told from its cause. */
export function markWork(label: string): () => void {
  running.set(label, (running.get(label) ?? 0) + 1);
  let done = false;
  return () => {
    if (done) return;
    done = true;
    const left = (running.get(label) ?? 1) - 1;
    if (left > 0) running.set(label, left);
    else running.delete(label);
    finishedAt.set(label, performance.now());
  };
}

export const isWorking = (label: string): boolean => running.has(label);

export async function during<T>(
  label: string,
  job: () => Promise<T>,
): Promise<T> {
  const done = markWork(label);
  try {
    return await job();
  } finally {
    done();
  }
}

/** What ran at any moment since then, on the clock of `performance.now`. */
export function workSince(time: number): string {
  for (const [label, end] of finishedAt)
    if (end < time) finishedAt.delete(label);
  const labels = new Set([...running.keys(), ...finishedAt.keys()]);
  return labels.size > 0 ? `during ${[...labels].sort().join(', ')}` : '';
}

let watching = false;

/**
 * Reports times in which the application didn't react. A tick later, since a
 * phone that is being put away also stands still.
 */
export function watchForFreezes(): void {
  if (watching) return;
  watching = true;
  const startedAt = performance.now();
  let lastTick = startedAt;
  let inFront = appState.current() === 'active';
  let freeze: { kind: string; ms: number; detail: string } | null = null;

  appState.onChange((visibility) => {
    inFront = visibility === 'active';
    lastTick = performance.now();
    freeze = null;
  });
  setInterval(() => {
    const now = performance.now();
    const previousTick = lastTick;
    const late = now - previousTick - TICK_MS;
    lastTick = now;
    if (freeze) reportSlow(freeze.kind, freeze.ms, 0, freeze.detail);
    freeze = null;
    if (!inFront || late < SHORTEST_FREEZE_MS || late > LONGEST_FREEZE_MS)
      return;
    const starting = now - startedAt < STARTING_MS;
    freeze = {
      kind: starting ? 'freeze while starting' : 'freeze',
      ms: late,
      detail: workSince(previousTick),
    };
  }, TICK_MS);
}
