import { create } from 'zustand';

import type { BackupProgress } from './autoBackup';

/** Of the backup that is being made, whoever has begun it. */
export const useBackupProgress = create<{ progress: BackupProgress | null }>()(
  () => ({ progress: null }),
);
