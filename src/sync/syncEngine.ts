import { ensureDeviceRegistered } from '../crypto/deviceRegistration';
import { encryptLegacyConversations } from '../crypto/encryptByDefault';
import { sealLocalKeysAtRest } from '../crypto/localKeyVault';
import { SessionKeyService } from '../crypto/SessionKeyService';
import { purgeExpiredMessagesLocally } from '../database/dao/messagesDao';
import { makeWaitingMessagesDue } from '../database/dao/outboxDao';
import { makeWaitingReceiptsDue } from '../database/dao/receiptQueueDao';
import { appState } from '../platform/appState';
import {
  isCurrentlyOnline,
  startNetworkMonitor,
  stopNetworkMonitor,
} from '../services/networkMonitor';
import { RealtimeManager } from '../services/RealtimeManager';
import { knowsServerTime, serverNow } from '../services/serverClock';
import { during } from '../services/slowReports';
import { renewSignInNow } from '../services/supabase';
import { useNetworkStore } from '../store/networkStore';
import { repeatEvery } from '../utils/repeatEvery';
import { catchUpAllConversations } from './catchUp';
import { startLiveEvents } from './liveEvents';
import {
  processQueueOnce,
  startMessageQueueWorker,
  stopMessageQueueWorker,
} from './messageQueue';
import { processReceiptQueueOnce } from './receiptQueue';
import { resetSenderPushContext } from './recipientPush';
import { finishViewOnceHousekeeping } from './viewOnce';

const FIRST_PASS_MS = 1_200;
/** The first screen goes before the catch-up. */
const STARTING_MS = 1_500;
const RECEIPTS_EVERY_MS = 5_000;
const KEY_SHARING_MS = 15_000;
const FOREGROUND_PASS_EVERY_MS = 15_000;
const SIGN_IN_LIMIT_MS = 8_000;
/** A connection that has just come back often breaks once more. */
const SECOND_LOOK_MS = 10_000;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function sendAllThatWaits(): Promise<void> {
  await Promise.all([processQueueOnce(), processReceiptQueueOnce()]);
}

/** A wrong phone clock must not delete what is still to be read. */
async function purgeExpired(): Promise<void> {
  if (knowsServerTime())
    await purgeExpiredMessagesLocally(serverNow().toISOString());
}

/** Each comes again with the next pass, and none costs another its turn. */
const HOUSEKEEPING: [label: string, job: () => Promise<unknown>][] = [
  ['device registration', ensureDeviceRegistered],
  ['expired messages', purgeExpired],
  ['view-once openings', finishViewOnceHousekeeping],
  ['waiting keys', SessionKeyService.resolveLockedConversations],
  ['key sealing', sealLocalKeysAtRest],
  ['old chats', encryptLegacyConversations],
];

async function tidy(label: string, job: () => Promise<unknown>): Promise<void> {
  await during(label, job).catch((error: unknown) =>
    console.warn(`[sync] Could not finish ${label}:`, error),
  );
}

/** Without a network there is nothing to report: it comes back by itself. */
function report(error: unknown): void {
  if (isCurrentlyOnline()) console.warn('[sync] Could not catch up:', error);
}

let lastPassAt = 0;

/** Sends, fetches and tidies everything once. Never fails. */
export async function runFullSyncPass({ atStartup = false } = {}) {
  lastPassAt = Date.now();
  try {
    await sendAllThatWaits();
    if (atStartup) await pause(STARTING_MS);
    await during('catch-up', catchUpAllConversations);
  } catch (error) {
    report(error);
    return;
  }
  for (const [label, job] of HOUSEKEEPING) await tidy(label, job);
  if (atStartup) await pause(KEY_SHARING_MS);
  await tidy('key sharing', SessionKeyService.syncKeysToNewDevices);
}

/**
 * The server's events flow, for the first time or again. What happened before
 * isn't announced again, and what waited for a way has one.
 */
async function onJoined(): Promise<void> {
  await Promise.all([makeWaitingMessagesDue(), makeWaitingReceiptsDue()]);
  await sendAllThatWaits();
  await catchUpAllConversations();
}

async function onBackOnline(): Promise<void> {
  await Promise.race([renewSignInNow(), pause(SIGN_IN_LIMIT_MS)]);
  useNetworkStore.getState().markBackOnline();
  await Promise.all([makeWaitingMessagesDue(), makeWaitingReceiptsDue()]);
  await runFullSyncPass();
}

let stopRunning: (() => void) | null = null;

/** Keeps this account's messages moving until it is stopped. */
export function startSyncEngine(userId: string): () => void {
  if (stopRunning) return stopSyncEngine;
  startNetworkMonitor();
  startMessageQueueWorker();

  let wasOnline: boolean | null = null;
  let secondLook: ReturnType<typeof setTimeout> | undefined;
  function followNetwork() {
    const isOnline = isCurrentlyOnline();
    if (wasOnline === false && isOnline) {
      onBackOnline().catch(report);
      clearTimeout(secondLook);
      secondLook = setTimeout(() => {
        if (isCurrentlyOnline()) catchUpAllConversations().catch(report);
      }, SECOND_LOOK_MS);
    }
    wasOnline = isOnline;
  }

  const firstPass = setTimeout(() => {
    if (lastPassAt === 0) void runFullSyncPass({ atStartup: true });
  }, FIRST_PASS_MS);
  const unsubscribe = [
    repeatEvery(RECEIPTS_EVERY_MS, () =>
      processReceiptQueueOnce().catch(report),
    ),
    RealtimeManager.onJoined(() => void onJoined().catch(report)),
    startLiveEvents(userId),
    useNetworkStore.subscribe(followNetwork),
    appState.onChange((visibility) => {
      // Either way: the phone's clock may have been set meanwhile.
      const elapsed = Math.abs(Date.now() - lastPassAt);
      const isDue = elapsed > FOREGROUND_PASS_EVERY_MS;
      if (visibility === 'active' && isDue) void runFullSyncPass();
    }),
  ];
  stopRunning = () => {
    unsubscribe.forEach((stop) => stop());
    clearTimeout(firstPass);
    clearTimeout(secondLook);
    stopMessageQueueWorker();
    stopNetworkMonitor();
    resetSenderPushContext();
    lastPassAt = 0;
  };
  return stopSyncEngine;
}

/** A pass that runs goes on to its end. */
export function stopSyncEngine(): void {
  stopRunning?.();
  stopRunning = null;
}
