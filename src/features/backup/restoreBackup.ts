import { resealLocalKey } from '../../crypto/localKeyVault';
import { replaceDatabaseFromBackup } from '../../database/backupImage';
import { MEDIA_RESTORE_PENDING_KEY } from '../../database/dao/mediaBackupDao';
import {
  countMessages,
  markCopies,
  resealSessionKeys,
  settleBackup,
  takeOver,
  writeNote,
} from '../../database/dao/restoreDao';
import { t } from '../../i18n';
import { files } from '../../platform/files';
import { inACall } from '../../services/callActivity';
import { signedInUserId } from '../../services/signedInUser';
import { type CloudBackup, downloadAndDecryptBackup } from './backupService';
import { listMediaCopies } from './mediaBackup';

export type RestoreStage = 'downloading' | 'restoring';

/** It ends in a restart. */
function requireNoCall(): void {
  if (inACall()) throw new Error(t('settings', 'finishCallFirst'));
}

/**
 * Puts a backup in the place of this phone's chats. Once it has succeeded nothing
 * reaches the database any more, and the application has to be restarted. After a
 * failure everything is as it was, and the error's message can be shown.
 */
export async function restoreBackup(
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
    const copies = await listMediaCopies(userId);
    onStage?.('restoring');
    return await replaceDatabaseFromBackup(opened.databaseUri, userId, {
      async prepare(restored) {
        await settleBackup(restored);
        await resealSessionKeys(restored, (key) =>
          resealLocalKey(key, opened.vaultKey),
        );
      },
      async complete(restored, live) {
        await takeOver(restored, live);
        const now = new Date().toISOString();
        await markCopies(restored, copies, now);
        if (copies.length > 0)
          await writeNote(restored, MEDIA_RESTORE_PENDING_KEY, now);
        const messages = await countMessages(restored);
        // One may have come meanwhile.
        requireNoCall();
        return { messages };
      },
    });
  } finally {
    opened.vaultKey?.fill(0);
    await files.removeAsync(opened.databaseUri);
  }
}
