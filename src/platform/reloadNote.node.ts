import type { ReloadNote } from './reloadNote.types';

export const reloadNote: ReloadNote = {
  leave: () => undefined,
  take: () => null,
};
