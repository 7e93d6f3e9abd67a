import type { CloudBackup } from './backupService';

export type RestoreStage = 'downloading' | 'restoring';

/**
 * Puts a backup in the place of this phone's chats. Once it has succeeded nothing
 * reaches the database any more, and the application has to be restarted. After a
 * failure everything is as it was, and the error's message can be shown.
 */
export const restoreBackup = (
  _backup: CloudBackup,
  _secret: string | null,
  _onStage?: (stage: RestoreStage) => void,
): Promise<{ messages: number }> => Promise.reject(new Error('Not built yet'));
