import { lockedState } from '../../crypto/placeholders';
import { readReminded, type Reminded } from '../../database/dao/remindersDao';
import type { Message } from '../../database/records';
import { subscribeToLanguage, t } from '../../i18n';
import { messageSummary } from '../../messages/messageSummary';
import { notifications } from '../../platform/notifications';
import { otherAccounts } from '../../services/accountSlots';
import { onChatsChanged } from '../../services/chatChanges';
import { isChatHidden } from '../../services/lockedChats';
import { postNotification } from '../../services/notificationChannels';
import { type PushRecord, trayDataOf } from '../../services/pushRecords';
import { serverNow } from '../../services/serverClock';
import { requireUserId, signedInUserId } from '../../services/signedInUser';
import { onAppInFront } from '../../services/visibleChat';
import { openMessage } from '../../sync/openedMessages';
import { coalesced } from '../../utils/coalesced';
import { cutWhole } from '../../utils/cutWhole';
import { restInFront } from '../../utils/restInFront';
import { useNotificationChoices } from '../notifications/notificationChoices';
import { notificationLine } from '../notifications/notificationLine';
import { getShowMessageText } from '../notifications/privacy';
import { readEventContent } from './itemContents';

/** Of a message as such, or of the event that it shows. */
type Kind = 'message_reminder' | 'event_reminder';

type Reminder = PushRecord & {
  kind: Kind;
  conversationId: string;
  messageId: string;
  clientMessageId: string;
  recipientId: string;
};

const LONGEST = 140;
const REST_MS = 2_000;

const isReminder = (record: PushRecord): record is Reminder =>
  record.kind === 'message_reminder' || record.kind === 'event_reminder';

/** Two accounts of this phone may be in one chat. */
const identifierOf = (
  kind: Kind,
  { clientMessageId }: Pick<Message, 'clientMessageId'>,
  userId: string,
) => `${kind}:${clientMessageId}:${userId}`;

let turn: Promise<unknown> = Promise.resolve();

/** What is being brought up to date mustn't undo what a person has just chosen. */
function inTurn<Result>(job: () => Promise<Result>): Promise<Result> {
  const result = turn.then(job);
  turn = result.catch(() => undefined);
  return result;
}

/** Who looks at the phone learns no more from it than from other notifications. */
async function wordsOf(
  kind: Kind,
  message: Message,
  chat: string | null,
): Promise<{ title: string; body: string }> {
  const isHidden = await isChatHidden(message.conversationId);
  const isSaid =
    !isHidden && getShowMessageText() && lockedState(message) === null;
  if (kind === 'event_reminder') {
    const { title } = readEventContent(message.content);
    return {
      title: t('reminder', 'eventSoon'),
      body: (isSaid && cutWhole(title, LONGEST)) || t('preview', 'event'),
    };
  }
  const line = () => notificationLine(message) ?? messageSummary(message);
  return {
    title: isHidden
      ? t('reminder', 'title')
      : t('reminder', 'titleIn', { chat: chat ?? t('chatList', 'chat') }),
    body: (isSaid && cutWhole(line(), LONGEST)) || t('reminder', 'unnamed'),
  };
}

async function compose(
  kind: Kind,
  { message: stored, chat }: Reminded,
  recipientId: string,
) {
  const message = await openMessage(stored);
  const { id: messageId, conversationId, clientMessageId } = message;
  const data = {
    kind,
    conversationId,
    messageId,
    clientMessageId,
    recipientId,
  };
  return {
    identifier: identifierOf(kind, message, recipientId),
    ...(await wordsOf(kind, message, chat)),
    data: data satisfies Reminder,
  };
}

/** Chats with a reminder that waits or stands in the tray; null until it is known. */
let chats: Set<string> | null = null;

const readNow = (messages: Parameters<typeof readReminded>[0]) =>
  readReminded(messages, serverNow().toISOString());

/** Takes the place of an earlier one. Fails where the message is gone. */
export const setReminder = (kind: Kind, about: Message, at: Date) =>
  inTurn(async () => {
    const userId = requireUserId();
    const [reminded] = await readNow([about]);
    if (!reminded) throw new Error('The message is gone');
    const reminder = await compose(kind, reminded, userId);
    await notifications.scheduleAsync({ ...reminder, channel: 'messages' }, at);
    chats?.add(about.conversationId);
  });

export const cancelReminder = (kind: Kind, about: Message) =>
  inTurn(() =>
    notifications.cancelScheduledAsync(
      identifierOf(kind, about, requireUserId()),
    ),
  );

type Standing = {
  identifier: string;
  title: string | null;
  body: string | null;
  record: Reminder;
  /** Null: it is in the tray. */
  at: Date | null;
};

async function listReminders(): Promise<Standing[]> {
  const [scheduled, shown] = await Promise.all([
    notifications.listScheduledAsync(),
    notifications.listAsync(),
  ]);
  const all = [
    ...scheduled.map(({ data, ...one }) => ({ ...one, record: data })),
    ...shown.map((one) => {
      const { identifier, content } = one.request;
      const { title, body } = content;
      return { identifier, title, body, record: trayDataOf(one), at: null };
    }),
  ];
  return all.flatMap(({ record, ...one }) =>
    isReminder(record) ? { ...one, record } : [],
  );
}

const remove = ({ identifier, at }: Standing) =>
  at
    ? notifications.cancelScheduledAsync(identifier)
    : notifications.dismissAsync(identifier);

/**
 * Reminders go with their message, and say of it what may be said by now. Those of
 * an account that has left this phone go as well. Null: nobody is signed in.
 */
async function bringUpToDate(userId: string | null): Promise<void> {
  const others = otherAccounts().map((account) => account.userId);
  const own = (await listReminders()).filter(
    ({ record }) => !others.includes(record.recipientId),
  );
  chats = new Set(own.map(({ record }) => record.conversationId));
  if (own.length === 0) return;
  const reminded =
    userId === null ? [] : await readNow(own.map(({ record }) => record));
  for (const one of own) {
    const { record, title, body, at } = one;
    const found =
      record.recipientId === userId &&
      reminded.find(
        ({ message }) =>
          message.clientMessageId === record.clientMessageId &&
          message.conversationId === record.conversationId,
      );
    if (!found || userId === null) {
      await remove(one);
      continue;
    }
    const next = await compose(record.kind, found, userId);
    const isSame =
      next.title === title &&
      next.body === body &&
      next.data.messageId === record.messageId;
    // The next person on this phone has nothing to do with it.
    if (isSame || signedInUserId() !== userId) continue;
    if (!at) await postNotification({ ...next, channel: 'message-text' });
    else if (at > new Date())
      await notifications.scheduleAsync({ ...next, channel: 'messages' }, at);
  }
}

const report = (error: unknown) =>
  console.warn('[reminders] Could not bring them up to date:', error);

/** After a sign-out nobody is reminded for the account any more. */
export const removeLeftReminders = (): Promise<void> =>
  inTurn(async () => {
    if (signedInUserId() === null) await bringUpToDate(null);
  }).catch(report);

/** Keeps reminders true to their messages until the returned function is called. */
export function followReminders(userId: string): () => void {
  const refresh = coalesced(async () => {
    if (signedInUserId() !== userId) return;
    await inTurn(() => bringUpToDate(userId)).catch(report);
    await restInFront(REST_MS);
  });
  const look = () => void refresh();
  look();
  const stops = [
    onChatsChanged((changed) => {
      if (!chats || changed.some((id) => chats?.has(id))) look();
    }),
    useNotificationChoices.subscribe(({ settings }, { settings: before }) => {
      if (settings?.preview !== before?.preview) look();
    }),
    subscribeToLanguage(look),
    // What the person has seen of them meanwhile doesn't come again.
    onAppInFront(look),
  ];
  return () => {
    stops.forEach((stop) => stop());
    chats = null;
  };
}
