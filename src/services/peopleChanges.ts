const listeners = new Set<() => void>();

/** Tells that somebody is called or looks different on this phone now. */
export function onPeopleChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function peopleChanged(): void {
  for (const listener of [...listeners]) listener();
}
