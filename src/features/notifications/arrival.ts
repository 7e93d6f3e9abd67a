import { SessionKeyService } from '../../crypto/SessionKeyService';
import type { News } from '../../database/dao/notificationsDao';
import type { Delivery } from '../../platform/pushes.types';
import { type MessageData, messageDataOf } from '../../services/pushRecords';
import { RealtimeManager } from '../../services/RealtimeManager';
import { signedInUserId } from '../../services/signedInUser';
import { onSignOut } from '../../services/signOutHooks';
import { isAppInFront } from '../../services/visibleChat';
import { fetchMessage, welcomeMessages } from '../../sync/arrivals';
import { sendTexts } from '../../sync/backgroundSend';
import { noteNamed, noteUnannounced } from '../../sync/missedMessages';
import { noteReturns } from '../../sync/ownMembership';
import { processReceiptQueueOnce } from '../../sync/receiptQueue';
import { acknowledgeDelivery } from '../../sync/receipts';
import { storeReceivedMessages } from '../../sync/receivedMessages';
import { readyAccount } from '../../sync/withoutScreens';
import { restInFront } from '../../utils/restInFront';
import { handleCallPush, handleDecline } from './callPushes';
import { tellOfReview } from './identityReview';
import { tellOfOtherPhone } from './loginAlert';
import {
  announceMessage,
  readNewsOf,
  refreshChatInTray,
  stopTellingOf,
} from './messageNotifications';
import { accountForPush, handlePushForOtherAccount } from './otherAccounts';
import { handleQuickReplyResponse } from './quickReply';
import { answerRequest } from './requests';

/** A person shouldn't wait longer to hear that somebody has written. */
const TEXT_WITHIN_MS = 1_000;

/** Between those that are told of together. */
const REST_MS = 400;
/** After so many, live events won't bring a message any more. */
const LIVE_TURNS = 10;

const report = (what: string) => (error: unknown) =>
  console.warn(`[notify] Could not ${what}:`, error);

/**
 * Whatever comes while no screen need be there: a push, or what was pressed or
 * typed in a notification. The system ends the script soon after, so nothing goes on behind.
 */
export async function receive({ data, error }: Delivery): Promise<void> {
  if (error || !data) return;
  try {
    await follow(data);
  } finally {
    // In front they have left by themselves.
    if (!isAppInFront()) await sendTexts().catch(report('send what waits'));
  }
}

async function follow(data: unknown): Promise<void> {
  if (await handleQuickReplyResponse(data)) return;
  if (await handleDecline(data)) return;
  if (await tellOfOtherPhone(data)) return;
  const recipient = await accountForPush(data);
  if (await handleCallPush(data, recipient)) return;
  if (await tellOfReview(data, recipient)) return;
  if (recipient.kind === 'other')
    return handlePushForOtherAccount(data, recipient.account);
  if (recipient.kind === 'unknown') return;
  const message = messageDataOf(data);
  if (message && isFollowed()) await tellInTurn(message);
  else if (message) await receiveMessage(message);
  else if (await readyAccount()) await answerRequest(data);
}

/** Messages come live, and a person sees in the list that they came. */
const isFollowed = () => RealtimeManager.isInboxActive() && isAppInFront();

/** By chat, the newest last. */
const waiting = new Map<string, MessageData[]>();
onSignOut(() => {
  for (const records of waiting.values()) records.length = 0;
});

let rest: Promise<void> | null = null;

/** The first is told of at once, and what comes soon after it together. */
async function ownTurn(): Promise<void> {
  await rest;
  rest ??= restInFront(REST_MS).then(() => {
    rest = null;
  });
}

/** The newest that this phone has. */
async function newestHere(
  records: MessageData[],
): Promise<MessageData | undefined> {
  const news = await Promise.all(
    records.map((record) => readNewsOf(record).catch(() => null)),
  );
  return records.filter((_, index) => news[index]?.message).at(-1);
}

/**
 * Each notification takes time from what the person is looking at: only the newest
 * of a chat is told of, or the one before it where that was deleted meanwhile.
 */
async function tellInTurn(record: MessageData): Promise<void> {
  const { conversationId, messageId } = record;
  noteNamed(messageId);
  const records = waiting.get(conversationId) ?? [];
  waiting.set(conversationId, records);
  records.push(record);
  // In a burst, live events are stored together as well, and may come later.
  let turns = rest ? LIVE_TURNS : 1;
  while (records.includes(record)) {
    await ownTurn();
    turns -= 1;
    const here = await newestHere([...records]);
    const newest = here ?? (turns > 0 ? null : record);
    const due = newest ? records.splice(0, records.indexOf(newest) + 1) : [];
    for (const one of due.reverse()) if (await receiveMessage(one)) break;
  }
}

/** Says whether there is such a message. */
async function receiveMessage(record: MessageData): Promise<boolean> {
  const { conversationId, messageId } = record;
  // Live events bring most messages before their push.
  const early = RealtimeManager.isInboxActive()
    ? null
    : fetchMessage(messageId);
  early?.catch(() => undefined); // It counts only once it is waited for.
  const tooLate = new Promise<null>((resolve) => {
    setTimeout(resolve, TEXT_WITHIN_MS, null);
  });
  // Where the database can't be opened, the label still tells.
  const userId = await readyAccount().catch(signedInUserId);
  if (userId === null) return false;

  /** Nobody waits for these to read the text. */
  const jobs: Promise<unknown>[] = [];
  const alongside = (what: string, job: Promise<unknown>) =>
    jobs.push(job.catch(report(what)));

  async function bring(userId: string): Promise<News> {
    const known = await readNewsOf(record);
    if (known.message) return known;
    alongside('say that it came', acknowledgeDelivery(record, userId));
    const row = await (early ?? fetchMessage(messageId));
    if (!row) return known;
    // The server shows a group to its members only.
    if (known.isOut) await noteReturns([conversationId]);
    await noteUnannounced([row]);
    await storeReceivedMessages([row], { userId });
    alongside('bring the chat', welcomeMessages([row]));
    return readNewsOf(record);
  }

  async function bringText(userId: string): Promise<News | null> {
    try {
      const news = await bring(userId);
      const { message } = news;
      // The key may still be on the server.
      if (message?.storedContent && message.encryptionVersion > 0)
        await SessionKeyService.getSessionKey(conversationId, message.keyEpoch);
      return news;
    } catch (error) {
      report('bring the message')(error);
      return null;
    }
  }

  const whole = bringText(userId);
  const inTime = Promise.race([whole, tooLate]);
  await announceMessage(record, inTime).catch(report('tell of a message'));
  // In front, whoever stores messages sends them as well, for many at once.
  if (!isFollowed()) alongside('send receipts', processReceiptQueueOnce());
  const news = await whole;
  if (news && !(await inTime))
    alongside(
      'show the text',
      news.message ? refreshChatInTray(conversationId) : stopTellingOf(record),
    );
  await Promise.all(jobs);
  return news === null || (news.message !== null && !news.message.deletedAt);
}
