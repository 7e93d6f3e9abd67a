import { create } from 'zustand';

import type { CloudBackup } from './backupService';

type Offer = {
  /** `unknown`: not looked yet. `none`: nothing to offer, or it is answered. */
  status: 'unknown' | 'pending' | 'none';
  backup: CloudBackup | null;
  /** Newest first, for when the offered one is damaged. */
  earlier: CloudBackup[];
  mediaBytes: number;
  mediaFiles: number;
  /** The last look failed, and is to be tried again. */
  unresolved: boolean;
};

type RestoreOffer = Offer & {
  decided: () => void;
  /** The look failed or takes long: nobody is kept from their chats by it. */
  postpone: () => void;
  reset: () => void;
};

const NOT_LOOKED: Offer = {
  status: 'unknown',
  backup: null,
  earlier: [],
  mediaBytes: 0,
  mediaFiles: 0,
  unresolved: false,
};

/** Part of the first screen's program: what looks is in `restoreOffer`. */
export const useRestoreOfferStore = create<RestoreOffer>()((set) => ({
  ...NOT_LOOKED,
  decided: () =>
    set({ status: 'none', backup: null, earlier: [], unresolved: false }),
  postpone: () =>
    set(({ status }) =>
      status === 'unknown' ? { status: 'none', unresolved: true } : {},
    ),
  reset: () => set(NOT_LOOKED),
}));
