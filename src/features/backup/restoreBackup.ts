import { isSealedLocalKey, resealLocalKey } from '../../crypto/localKeyVault';
import {
  InvalidBackupError,
  replaceDatabaseFromBackup,
} from '../../database/backupImage';
import {
  countMessages,
  markCopies,
  noteLastBackup,
  resealSessionKeys,
  settleBackup,
  takeOver,
} from '../../database/dao/restoreDao';
import { t } from '../../i18n';
import { appState } from '../../platform/appState';
import type { AppVisibility } from '../../platform/appState.types';
import { files } from '../../platform/files';
import { inACall } from '../../services/callActivity';
import { restartApp } from '../../services/restartApp';
import { requireStill, signedInUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import {
  type CloudBackup,
  DamagedBackupError,
  downloadAndDecryptBackup,
} from './backupService';
import { listMediaCopies } from './mediaBackup';
import { namingNoRoom } from './namingNoRoom';

export type RestoreStage = 'downloading' | 'restoring';

let isUnderWay = false;

/** Once it has succeeded, until the restart. */
export const isRestoring = () => isUnderWay;

/** It ends in a restart. */
function requireNoCall(): void {
  if (inACall()) throw new Error(t('roomNotice', 'finishCallFirst'));
}

/**
 * Puts a backup in the place of this phone's chats. Once it has succeeded nothing
 * reaches the database any more, and the application has to be restarted. After a
 * failure everything is as it was, and the error's message can be shown.
 */
export const restoreBackup: typeof restore = async (...asked) => {
  isUnderWay = true;
  try {
    return await restore(...asked);
  } catch (error) {
    isUnderWay = false;
    throw namingNoRoom(error);
  }
};

/**
 * For a restore whose end is shown until the person goes on. Without the database a
 * phone that they have put away can't tell of messages and calls, and nobody can sign
 * in on it.
 */
export function restartOnceLeft(): void {
  const restart = () => void restartApp().catch(() => undefined);
  const look = (visibility: AppVisibility) => {
    if (visibility === 'background') restart();
  };
  onSignOut(restart);
  appState.onChange(look);
  if (signedInUserId() === null) restart();
  else look(appState.current());
}

async function restore(
  backup: CloudBackup,
  secret: string | null,
  onStage?: (stage: RestoreStage) => void,
): Promise<{ messages: number }> {
  const userId = signedInUserId();
  if (userId === null) throw new Error(t('backup', 'restoreFailed'));
  requireNoCall();
  onStage?.('downloading');
  const opened = await downloadAndDecryptBackup(backup.path, secret);
  try {
    const copies = await listMediaCopies();
    onStage?.('restoring');
    return await replaceDatabaseFromBackup(opened.databaseUri, userId, {
      async prepare(restored) {
        await settleBackup(restored);
        await noteLastBackup(restored, backup);
        await resealSessionKeys(restored, async (key) => {
          // Cut off by the server: no chat could be read.
          if (opened.vaultKey === null && isSealedLocalKey(key.stored))
            throw new DamagedBackupError(t('backupFailure', 'damaged'));
          return resealLocalKey(key, opened.vaultKey);
        });
      },
      async complete(restored, live) {
        await takeOver(restored, live);
        await markCopies(restored, copies, new Date().toISOString());
        const messages = await countMessages(restored);
        // One may have come meanwhile, or another person.
        requireNoCall();
        requireStill(userId);
        return { messages };
      },
    });
  } catch (error) {
    if (error instanceof InvalidBackupError)
      throw new DamagedBackupError(error.message, { cause: error });
    throw error;
  } finally {
    opened.vaultKey?.fill(0);
    await files.removeAsync(opened.databaseUri);
  }
}
