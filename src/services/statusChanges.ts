const listeners = new Set<() => void>();

/** Runs at once when other statuses than before can be read, or may be. */
export function onStatusesChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function statusesChanged(): void {
  for (const listener of [...listeners]) listener();
}
