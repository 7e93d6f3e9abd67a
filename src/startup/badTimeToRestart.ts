import { useBackupProgress } from '../features/backup/backupProgress';
import { isRestoring } from '../features/backup/restoreBackup';
import { useListViewStore } from '../features/chat/list/listView';
import { getActiveLiveLocation } from '../features/productivity/liveLocation';
import { isAppLockHeld } from '../services/appLockHold';
import { inACall } from '../services/callActivity';
import { currentScreen } from '../services/crashReporter';
import { isWorking } from '../services/slowReports';
import { isAppLocked } from '../store/appLockState';
import { useShareStore } from '../store/shareStore';

/** Whoever is there has begun nothing but perhaps a search. */
const CHATS_TAB = '(app)/(tabs)/chats';

/** Whether a restart that nobody asked for would take something from somebody. */
export function isBadTimeToRestart(): boolean {
  const { arriving, pending } = useShareStore.getState();
  return (
    currentScreen() !== CHATS_TAB ||
    useListViewStore.getState().query !== '' ||
    isAppLocked() ||
    // A camera or a picker of the system is about to answer.
    isAppLockHeld() ||
    inACall() ||
    getActiveLiveLocation() !== null ||
    arriving ||
    pending !== null ||
    // These would begin anew.
    isWorking('media upload') ||
    useBackupProgress.getState().progress !== null ||
    isRestoring()
  );
}
