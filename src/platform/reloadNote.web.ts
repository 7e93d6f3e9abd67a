import type { ReloadNote } from './reloadNote.types';

const KEY = 'reload_note';

function isReloaded(): boolean {
  const [page] = performance.getEntriesByType(
    'navigation',
  ) as PerformanceNavigationTiming[];
  return (
    page?.type === 'reload' && new URL(page.name).pathname === location.pathname
  );
}

export const reloadNote: ReloadNote = {
  leave(note) {
    if (note === null) sessionStorage.removeItem(KEY);
    else sessionStorage.setItem(KEY, note);
  },
  read: () => (isReloaded() ? sessionStorage.getItem(KEY) : null),
};
