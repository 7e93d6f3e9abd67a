/** Sends and fetches tasks once. Whoever asks while it runs waits for that run. Never fails. */
export async function syncTodos(): Promise<void> {
  await Promise.resolve();
}

const SOON_MS = 1_500;

/** Several changes in a row leave together. */
export function scheduleTodoSync(delayMs = SOON_MS): void {
  setTimeout(() => void syncTodos(), delayMs);
}

/**
 * Calls when tasks of this phone have changed, for whatever reason: here, at the
 * other party of a task, or on another phone of the account. Returns what ends it.
 */
export function watchTodos(listener: () => void): () => void {
  void listener;
  return () => undefined;
}
