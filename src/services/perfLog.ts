type Detail = string | number;

const lastMark = new Map<string, number>();
const startedAt = new Map<string, number>();
const markedOnce = new Set<string>();

const WRITE_AFTER_MS = 500;
let lines: string[] = [];

/** Later: writing takes longer than much of what is measured. */
function write(line: string): void {
  if (lines.push(line) > 1) return;
  setTimeout(() => {
    lines.forEach((next) => console.info(next));
    lines = [];
  }, WRITE_AFTER_MS);
}

/** Timing marks in the device's log; nothing leaves the phone. */
export function perfMark(scope: string, label: string, detail?: Detail): void {
  const now = performance.now();
  const last = lastMark.get(scope);
  lastMark.set(scope, now);
  const since = last === undefined ? '' : ` +${Math.round(now - last)}ms`;
  const ending = detail === undefined ? '' : ` (${detail})`;
  write(`[perf] ${scope}:${label} t=${Math.round(now)}ms${since}${ending}`);
}

export function perfStart(scope: string, label: string, detail?: Detail): void {
  lastMark.delete(scope);
  startedAt.set(scope, performance.now());
  perfMark(scope, label, detail);
}

export function perfMarkOnce(
  scope: string,
  label: string,
  detail?: Detail,
): void {
  const mark = `${scope}:${label}`;
  if (markedOnce.has(mark)) return;
  markedOnce.add(mark);
  perfMark(scope, label, detail);
}

/** Time since `perfStart`, once. */
export function perfTakeElapsed(scope: string): number | null {
  const start = startedAt.get(scope);
  startedAt.delete(scope);
  return start === undefined ? null : performance.now() - start;
}
