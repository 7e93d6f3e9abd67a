import { makeWaitingMessagesDue } from '../database/dao/outboxDao';
import { periodicTask } from '../platform/periodicTask';
import { BACKGROUND_SEND_TASK } from '../services/taskNames';
import { within } from '../utils/within';
import { makeAllDue } from './makeAllDue';
import { processMediaUploadQueueOnce } from './mediaUploadQueue';
import { processQueueOnce } from './messageQueue';
import { processReceiptQueueOnce } from './receiptQueue';
import { restoreWords } from './restoreWords';
import { sendTodos } from './todos';
import { readyAccount } from './withoutScreens';

const EVERY_MINUTES = 15;
/** The system ends a task after ten minutes. */
const TASK_MS = 9.5 * 60_000;
/** A file goes on where it stopped. */
const SENDING_MS = 8 * 60_000;

/** Ends when nothing more can leave now. */
export async function sendAll(): Promise<void> {
  await Promise.all([
    processQueueOnce(),
    processReceiptQueueOnce(),
    sendTodos(),
  ]);
  // Files follow their messages, and what had to be prepared follows in turn.
  await processMediaUploadQueueOnce();
  await processMediaUploadQueueOnce();
}

/**
 * For when the phone is awake for seconds: files take longer. Each push that starts
 * the application may put off the task that sends everything.
 */
export async function sendTexts(): Promise<void> {
  if ((await readyAccount()) === null) return;
  await makeWaitingMessagesDue();
  await processQueueOnce();
}

/**
 * Sends what waits on the phone while nobody has the application open. What comes
 * afterwards learns how long the system lets it run.
 */
export async function sendInBackground(
  afterwards?: (deadlineAt: number) => Promise<void>,
): Promise<void> {
  const deadlineAt = Date.now() + TASK_MS;
  const userId = await readyAccount();
  if (userId === null) return;
  await restoreWords(userId);
  await makeAllDue();
  await within(SENDING_MS, sendAll());
  await afterwards?.(deadlineAt);
}

export const registerBackgroundSend = () =>
  periodicTask
    .registerAsync(BACKGROUND_SEND_TASK, EVERY_MINUTES)
    .catch((error: unknown) =>
      console.warn('[BackgroundSend] Could not register:', error),
    );
