import { askForNotificationsIfNeeded } from '../services/askForNotifications';
import { useAuthStore } from '../services/authStore';
import { refreshPushRegistration } from '../services/pushToken';
import { useOnboardingStore } from '../store/onboardingStore';

const SETTLING_MS = 1_500;

async function start(): Promise<void> {
  try {
    await askForNotificationsIfNeeded();
    await refreshPushRegistration();
  } catch (error) {
    console.warn('[push] Registration failed:', error);
  }
}

/** Nobody is asked about notifications in the middle of their first steps. */
const isSetUp = () =>
  useAuthStore.getState().profile?.needsSetup === false &&
  !useOnboardingStore.getState().findFriendsPending;

/** Once the person has come to their chats and seen them for a moment. */
export function startPushes(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function settle() {
    if (!isSetUp()) {
      clearTimeout(timer);
      timer = undefined;
    } else
      timer ??= setTimeout(() => {
        unsubscribe.forEach((stop) => stop());
        void start();
      }, SETTLING_MS);
  }
  const unsubscribe = [
    useAuthStore.subscribe(settle),
    useOnboardingStore.subscribe(settle),
  ];
  settle();
  return () => {
    clearTimeout(timer);
    unsubscribe.forEach((stop) => stop());
  };
}
