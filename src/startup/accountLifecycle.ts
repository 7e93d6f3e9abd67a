import { returnToSlot, unlockIfNobodyIsLeft } from '../features/auth/leaveSlot';
import { usePhoneLinkPromptStore } from '../features/auth/phoneLinkPrompt';
import { tellOfSignInEnd } from '../features/auth/tellOfSignInEnd';
import { useRestoreOfferStore } from '../features/backup/restoreOfferStore';
import {
  openChatList,
  startChatList,
} from '../features/chat/list/chatListStore';
import { networkState } from '../platform/networkState';
import { findOtherSlotOf } from '../services/accountSwitch';
import { lockIfOn, openAppLock } from '../services/appLock';
import { useAuthStore } from '../services/authStore';
import { openFirstFaces } from '../services/faces';
import { restartApp } from '../services/restartApp';
import { signedInUserId } from '../services/signedInUser';
import { dismissAlerts } from '../store/dialogs';
import { useToastStore } from '../store/toasts';
import { hasUnstoredWords } from '../sync/unstoredWords';
import { within } from '../utils/within';
import { isSomebodyElses, prepareLocalAccount } from './localAccount';
import {
  hasSignedInPart,
  loadSignedInPart,
  onSignedInPart,
  signedInPart,
} from './signedInPartLoader';
import { useStartupStore } from './startupStore';

/** A long video may still have to be copied. It goes on meanwhile. */
const LONGEST_WAIT_MS = 5_000;

/** Nobody waits longer to hear whether they have a backup. It is looked for again. */
const LONGEST_LOOK_MS = 6_000;

/** One after another: the next user's data mustn't meet the last one's. */
let preparation: Promise<void> = Promise.resolve();

async function storeLastWords(userId: string): Promise<void> {
  await loadSignedInPart();
  await within(LONGEST_WAIT_MS, signedInPart().restoreWords(userId));
}

/** Afterwards this user's screens and services have all that they need. */
export async function prepareAccount(userId: string): Promise<void> {
  const [isRestoreOffered] = await Promise.all([
    prepareLocalAccount(userId),
    openFirstFaces(),
    usePhoneLinkPromptStore.getState().load(),
    lockIfOn(),
  ]);
  if (hasUnstoredWords()) await storeLastWords(userId);
  await openChatList(userId);
  if (signedInUserId() !== userId) return;
  if (!isRestoreOffered) useRestoreOfferStore.getState().decided();
  useStartupStore.setState({ preparedFor: userId });
}

/** For somebody who has just signed in, unless they have another slot here. */
export async function admitAccount(userId: string): Promise<void> {
  const slot = await findOtherSlotOf(userId);
  if (slot !== null) return returnToSlot(slot);
  // The PIN may be that of somebody who was signed out here.
  if (await isSomebodyElses(userId)) await unlockIfNobodyIsLeft();
  await prepareAccount(userId);
}

/** The chats at once, everything else when its program is there. */
function startServices(userId: string): () => void {
  let stopOthers: (() => void) | undefined;
  const startOthers = () => {
    stopOthers = signedInPart().startAccountServices(userId);
  };
  const stopWaiting = onSignedInPart(startOthers);
  const stopChatList = startChatList(userId);
  const { postpone } = useRestoreOfferStore.getState();
  const longestLook = setTimeout(postpone, LONGEST_LOOK_MS);
  if (hasSignedInPart()) startOthers();
  // The first screen waits for the look for a backup, so what looks can't wait for
  // that screen. After a failure it is asked for again with everything else.
  else if (useRestoreOfferStore.getState().status === 'unknown')
    loadSignedInPart().catch(() => undefined);
  return () => {
    stopWaiting();
    stopChatList();
    clearTimeout(longestLook);
    stopOthers?.();
  };
}

function prepare(userId: string): void {
  preparation = preparation.then(async () => {
    const { preparedFor } = useStartupStore.getState();
    if (signedInUserId() !== userId || preparedFor === userId) return;
    try {
      await admitAccount(userId);
    } catch (error) {
      console.error('[Root] Account isolation failed:', error);
      useStartupStore.setState({ failedFor: userId });
    }
  });
}

/**
 * Prepares the slot for whoever signs in and keeps their services running until
 * they sign out, or until the returned function is called.
 */
export function followAccount(): () => void {
  let running: { userId: string; stop: () => void } | null = null;

  function stopServices() {
    const stopping = running;
    running = null;
    stopping?.stop();
  }

  function settle() {
    const { booted, preparedFor, failedFor } = useStartupStore.getState();
    const userId = signedInUserId();
    if (running && running.userId !== userId) stopServices();
    if (!booted) return;
    if (userId === null) {
      if (preparedFor !== null) {
        // What waited below the lock was about the account.
        dismissAlerts();
        useToastStore.getState().hide();
      }
      openAppLock();
      tellOfSignInEnd();
      // The system would go on with them.
      if (hasSignedInPart()) {
        void signedInPart().removeLeftReminders();
        void signedInPart().removeLeftTodoReminders();
      }
      // The next sign-in finds another file, also when it is the same person's.
      if (preparedFor !== null || failedFor !== null) {
        useRestoreOfferStore.getState().reset();
        useStartupStore.setState({ preparedFor: null, failedFor: null });
      }
    } else if (preparedFor === userId) {
      if (running) return;
      // Before they start: one may change a store and bring us here again.
      running = { userId, stop: () => undefined };
      running.stop = startServices(userId);
    } else if (failedFor !== userId) {
      prepare(userId);
    }
  }

  const unsubscribe = [
    useAuthStore.subscribe(settle),
    useStartupStore.subscribe(settle),
    // What a sign-out that was cut short has left goes only with its help.
    onSignedInPart(settle),
  ];
  settle();
  return () => {
    unsubscribe.forEach((stop) => stop());
    stopServices();
  };
}

/**
 * A page that was open while the application was replaced asks for a file that
 * is gone. Loaded anew it knows the new one.
 */
export async function retryPreparation(): Promise<void> {
  if (!hasSignedInPart() && (await networkState.fetchAsync()).isConnected)
    await restartApp();
  else useStartupStore.setState({ failedFor: null });
}
