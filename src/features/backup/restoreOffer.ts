import {
  readSyncState,
  removeSyncState,
  RESTORE_OFFER_KEY,
} from '../../database/dao/syncStateDao';
import { signedInUserId } from '../../services/signedInUser';
import { shared } from '../../utils/shared';
import { listCloudBackups } from './backupService';
import { cloudMediaSummary } from './mediaCopies';
import { useRestoreOfferStore } from './restoreOfferStore';

export const isRestoreOfferPending = async (): Promise<boolean> =>
  (await readSyncState(RESTORE_OFFER_KEY)) !== null;

/** For good: nobody is asked again. */
export const answerRestoreOffer = (): Promise<void> =>
  removeSyncState(RESTORE_OFFER_KEY);

async function look(): Promise<void> {
  const { decided, postpone } = useRestoreOfferStore.getState();
  const userId = signedInUserId();
  const isStillHere = () => signedInUserId() === userId;
  try {
    if (!(await isRestoreOfferPending())) return decided();
    const all = await listCloudBackups();
    // The key of the others lies beside them, so the server could have made them.
    const [backup, ...earlier] = all.filter(({ kind }) => kind !== 'account');
    if (!isStillHere()) return;
    if (!backup) {
      await answerRestoreOffer();
      return decided();
    }
    const media = await cloudMediaSummary().catch(() => null);
    if (!isStillHere()) return;
    useRestoreOfferStore.setState({
      status: 'pending',
      backup,
      earlier,
      mediaBytes: media?.bytes ?? 0,
      mediaFiles: media?.files ?? 0,
      unresolved: false,
    });
  } catch (error) {
    console.warn('[Backup] Could not look for a backup to restore:', error);
    if (isStillHere()) postpone();
  }
}

const joined = shared<void>();

/** Finds out what there is to offer. Never fails: the store says what came of it. */
export const loadRestoreOffer = (): Promise<void> => joined('look', look);

/** In place of a damaged one. False where there is no other. */
export function offerEarlierBackup(): boolean {
  const [backup, ...earlier] = useRestoreOfferStore.getState().earlier;
  if (backup) useRestoreOfferStore.setState({ backup, earlier });
  return backup !== undefined;
}
