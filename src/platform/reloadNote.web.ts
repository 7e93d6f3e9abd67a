import type { ReloadNote } from './reloadNote.types';

const KEY = 'reload_note';
/** Whoever types their PIN later than this doesn't think of it any more. */
const RECENT_MS = 120_000;

export function isReloadedNow(): boolean {
  const [page] = performance.getEntriesByType(
    'navigation',
  ) as PerformanceNavigationTiming[];
  return page?.type === 'reload' && performance.now() < RECENT_MS;
}

export const reloadNote: ReloadNote = {
  leave(note) {
    if (note === null) sessionStorage.removeItem(KEY);
    else sessionStorage.setItem(KEY, note);
  },
  take() {
    const note = sessionStorage.getItem(KEY);
    sessionStorage.removeItem(KEY);
    return isReloadedNow() ? note : null;
  },
};
