const listeners = new Set<() => void>();

/** Tells that the calls that this phone remembers are others now. */
export function onCallsChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function callsChanged(): void {
  for (const listener of [...listeners]) listener();
}
