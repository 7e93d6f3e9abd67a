import { useRouter, useSegments } from 'expo-router';
import { useEffect } from 'react';

import { isTyping } from '../../components/isTyping';
import { isPageCovered } from '../../components/useBackOverWindow';
import { useStableCallback } from '../../components/useStableCallback';
import { t } from '../../i18n';
import { inACall } from '../../services/callActivity';
import { isAppLocked } from '../../store/appLockState';
import { showAlert } from '../../store/dialogs';
import { getBackupPassphrase } from './autoBackup';
import {
  noteRecoveryCodeReminder,
  shouldRemindRecoveryCode,
} from './backupService';

const AFTER_MS = 4_000;

/** Asks people to note the code without which their backups stay closed. */
export function RecoveryCodeReminder() {
  const router = useRouter();
  const segments: string[] = useSegments();
  // Whoever has opened something from the main screens is doing something there.
  const isGoodMoment = useStableCallback(
    () =>
      segments[1] === '(tabs)' &&
      !inACall() &&
      !isAppLocked() &&
      !isPageCovered() &&
      !isTyping(),
  );
  const showCode = useStableCallback(() => router.push('/settings/backup'));

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    let isWanted = true;
    const wait = () => {
      timer = setTimeout(
        () =>
          remind().catch((error: unknown) =>
            console.warn('[Backup] Could not remind of the code:', error),
          ),
        AFTER_MS,
      );
    };
    async function remind(): Promise<void> {
      if (!isGoodMoment()) return wait();
      if (!(await shouldRemindRecoveryCode())) return;
      // A new phone asks for that instead.
      if ((await getBackupPassphrase()) !== null || !isWanted) return;
      // They may have opened something meanwhile.
      if (!isGoodMoment()) return wait();
      await noteRecoveryCodeReminder();
      showAlert(t('backup', 'saveCodeTitle'), t('backup', 'saveCodeBody'), [
        { text: t('backup', 'saveCodeLater'), style: 'cancel' },
        { text: t('backup', 'saveCodeShow'), onPress: showCode },
      ]);
    }
    wait();
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [isGoodMoment, showCode]);
  return null;
}
