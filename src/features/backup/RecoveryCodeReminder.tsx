import { usePathname, useRouter } from 'expo-router';
import { useEffect } from 'react';

import { useStableCallback } from '../../components/useStableCallback';
import { t } from '../../i18n';
import { inACall } from '../../services/callActivity';
import { isAppLocked } from '../../store/appLockState';
import { showAlert } from '../../store/dialogs';
import {
  noteRecoveryCodeReminder,
  shouldRemindRecoveryCode,
} from './backupService';

const AFTER_MS = 4_000;

/** Where somebody is still being shown around, or has the code before them. */
const ELSEWHERE = ['/find-friends', '/settings/backup'];

/** Asks people to note the code without which their backups stay closed. */
export function RecoveryCodeReminder() {
  const router = useRouter();
  const place = usePathname();
  const isGoodMoment = useStableCallback(
    () => !inACall() && !isAppLocked() && !ELSEWHERE.includes(place),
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
      if (!(await shouldRemindRecoveryCode()) || !isWanted) return;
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
