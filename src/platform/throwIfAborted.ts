/** The signals of phones have no such method of their own. */
export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (!signal?.aborted) return;
  throw Object.assign(new Error('Aborted'), { name: 'AbortError' });
}
