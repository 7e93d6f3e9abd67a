import type { ReloadNote } from './reloadNote.types';

/** Only pages are loaded anew. */
export const reloadNote: ReloadNote = {
  leave: () => undefined,
  take: () => null,
};
