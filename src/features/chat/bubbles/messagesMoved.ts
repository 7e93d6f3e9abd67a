const listeners = new Set<() => void>();

/** For what looks where it stands on the screen. Returns what ends it. */
export function onMessagesMoved(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Says that the texts of messages stand elsewhere now. */
export const messagesMoved = (): void =>
  listeners.forEach((listener) => listener());
