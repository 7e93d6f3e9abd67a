import { askForFullScreenCallsIfNeeded } from '../calls/callReadiness';
import { askForNotificationsIfNeeded } from '../services/askForNotifications';
import { untilChatStands } from '../services/chatOpening';
import { refreshPushRegistration } from '../services/pushToken';
import { useStartupStore } from './startupStore';

const SETTLING_MS = 1_500;

async function start(): Promise<void> {
  try {
    await untilChatStands();
    if (await askForNotificationsIfNeeded())
      askForFullScreenCallsIfNeeded().catch(() => undefined); // Asked another day.
    await refreshPushRegistration();
  } catch (error) {
    console.warn('[push] Registration failed:', error);
  }
}

/** Nobody is asked about notifications in the middle of their first steps. */
export function startPushes(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function settle({ isInside }: { isInside: boolean }) {
    if (!isInside) {
      clearTimeout(timer);
      timer = undefined;
    } else
      timer ??= setTimeout(() => {
        unsubscribe();
        void start();
      }, SETTLING_MS);
  }
  const unsubscribe = useStartupStore.subscribe(settle);
  settle(useStartupStore.getState());
  return () => {
    clearTimeout(timer);
    unsubscribe();
  };
}
