import { initI18n } from '../../i18n';
import {
  accountOfUser,
  ACTIVE_SLOT,
  bumpAccountAlerts,
  type SlotAccount,
} from '../../services/accountSlots';
import { isChatHidden } from '../../services/lockedChats';
import {
  postNotification,
  REPLY_CATEGORY,
} from '../../services/notificationChannels';
import { callFor } from '../../services/otherAccountSignIn';
import {
  type MessageData,
  messageDataOf,
  recipientOf,
} from '../../services/pushRecords';
import { signedInUserId } from '../../services/signedInUser';
import { readSavedSession } from '../../services/supabase';
import { titleOf } from './compose';
import { labelOf, newMessage } from './notificationLine';
import { foldOlder, inTurn, isFirstTime } from './messageNotifications';
import { getShowMessageText } from './privacy';
import { listChatInTray, listTray, makeRoom, takeFromTray } from './tray';

/** For whom a push is: `unknown` has no account on this phone. */
export type PushAccount =
  | { kind: 'active' }
  | { kind: 'other'; account: SlotAccount }
  | { kind: 'unknown' };

export async function accountForPush(push: unknown): Promise<PushAccount> {
  const recipient = recipientOf(push);
  if (recipient === null || recipient === signedInUserId())
    return { kind: 'active' };
  const account = accountOfUser(recipient);
  if (account?.slot === ACTIVE_SLOT) return { kind: 'active' };
  const userId = signedInUserId() ?? (await readSavedSession())?.user.id;
  if (userId === recipient) return { kind: 'active' };
  return account ? { kind: 'other', account } : { kind: 'unknown' };
}

async function compose(record: MessageData, account: SlotAccount) {
  const { slot, userId, displayName } = account;
  const [isHidden] = await Promise.all([
    isChatHidden(record.conversationId, slot),
    initI18n(),
  ]);
  const from = titleOf([record.senderName, record.groupName], isHidden);
  const saysMore = !isHidden && getShowMessageText(slot);
  return {
    // Two accounts of this phone may be in one chat.
    identifier: `message:${record.messageId}:${userId}`,
    title: `${from} · ${displayName}`,
    body: saysMore ? labelOf(record) : newMessage(),
    data: { ...record, forAccountSlot: slot, withText: true as const },
    channel: 'message-other-account' as const,
  };
}

const tell = (record: MessageData, account: SlotAccount): Promise<void> =>
  inTurn(record.conversationId, async () => {
    const notification = await compose(record, account);
    const { messages, summary } = await listChatInTray(
      record.conversationId,
      account.userId,
    );
    if (!isFirstTime(notification, messages)) return;
    bumpAccountAlerts(account.slot);
    await makeRoom();
    await postNotification(notification);
    await foldOlder(notification, messages, summary);
  });

/**
 * What was posted while its account was open asks for an answer. Nobody could give one
 * once that is another account, and the words would be lost.
 */
export async function endAnswers(openUserId: string | null): Promise<void> {
  const answerable = (await listTray()).filter(
    ({ shown, record }) =>
      shown.request.content.categoryIdentifier === REPLY_CATEGORY &&
      record.recipientId !== openUserId,
  );
  // In a burst the system takes what is new, but no change of what is there. On the way
  // out nothing is taken away: the script may end before it is there again.
  if (openUserId !== null) await takeFromTray(answerable);
  await Promise.all(
    answerable.map(({ shown, record }) => {
      const { identifier, content } = shown.request;
      const account = accountOfUser(record.recipientId ?? '');
      return postNotification({
        identifier,
        title: [content.title, account?.displayName]
          .filter(Boolean)
          .join(' · '),
        body: content.body ?? '',
        data: {
          ...record,
          forAccountSlot: account?.slot,
          shownAt: record.shownAt ?? shown.date,
        },
        channel: 'message-text',
      });
    }),
  );
}

const report = (what: string) => (error: unknown) =>
  console.warn(`[accounts] Could not ${what} for the other account:`, error);

/**
 * Only its own application opens an account's messages. Until then the person
 * hears that there is one, and the sender that it came. Never fails.
 */
export async function handlePushForOtherAccount(
  push: unknown,
  account: SlotAccount,
): Promise<void> {
  const record = messageDataOf(push);
  if (!record) return;
  await Promise.all([
    tell(record, account).catch(report('post a notification')),
    callFor(account, 'mark_messages_delivered', {
      target_conversation: record.conversationId,
      target_messages: [record.messageId],
    }).catch(report('say that a message came')),
  ]);
}
