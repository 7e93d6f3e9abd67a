/*
 * Adds up, from Linux's `/proc`, the anonymous and shared memory of the processes that descend
 * from this one, which itself is left out.
 */
import { readdirSync, readFileSync } from 'node:fs';

function read(pid: string, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    return ''; // It has ended.
  }
}

const parentOf = (pid: string) =>
  /^PPid:\s+(\d+)/m.exec(read(pid, 'status'))?.[1] ?? '';

/** In MiB: what the browsers of this test hold, apart from their code. */
export function browserMemory(): number {
  const running = readdirSync('/proc').filter((name) => /^\d+$/.test(name));
  const ours = new Set([String(process.pid)]);
  // Repeated until a round adds nobody, since a grandchild may be listed before its parent is
  // known.
  for (let known = 0; known < ours.size;) {
    known = ours.size;
    for (const pid of running) if (ours.has(parentOf(pid))) ours.add(pid);
  }
  ours.delete(String(process.pid));
  let kib = 0;
  for (const pid of ours)
    for (const [, size] of read(pid, 'status').matchAll(
      /^Rss(?:Anon|Shmem):\s+(\d+)/gm,
    ))
      kib += Number(size);
  return kib / 1024;
}
