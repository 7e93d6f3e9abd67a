import { create } from 'zustand';

import type { CloudBackup } from './backupService';

type RestoreOffer = {
  /** `unknown`: not looked yet. `none`: nothing to offer, or it is answered. */
  status: 'unknown' | 'pending' | 'none';
  backup: CloudBackup | null;
  mediaBytes: number;
  mediaFiles: number;
  /** The last look failed, and is to be tried again. */
  unresolved: boolean;
};

export const useRestoreOfferStore = create<RestoreOffer>()(() => ({
  status: 'unknown',
  backup: null,
  mediaBytes: 0,
  mediaFiles: 0,
  unresolved: false,
}));
