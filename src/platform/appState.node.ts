import type { AppState, AppVisibility } from './appState.types';

const listeners = new Set<(visibility: AppVisibility) => void>();
let now: AppVisibility = 'active';

/** For tests: puts the application in front or behind. */
export function setAppVisibility(visibility: AppVisibility): void {
  now = visibility;
  for (const listener of [...listeners]) listener(visibility);
}

export const appState: AppState = {
  current: () => now,
  onChange(listener) {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};
