import { initI18n } from '../../i18n';
import { notifications } from '../../platform/notifications';
import {
  accountOfUser,
  ACTIVE_SLOT,
  bumpAccountAlerts,
  type SlotAccount,
} from '../../services/accountSlots';
import { postNotification } from '../../services/notificationChannels';
import { callFor } from '../../services/otherAccountSignIn';
import {
  type MessageData,
  messageDataOf,
  recipientOf,
} from '../../services/pushRecords';
import { signedInUserId } from '../../services/signedInUser';
import { readSavedSession } from '../../services/supabase';
import { APP_NAME } from './compose';
import { labelOf, newMessage } from './notificationLine';
import { getShowMessageText, isChatHidden } from './privacy';

/** For whom a push is: `unknown` has no account on this phone. */
export type PushAccount =
  | { kind: 'active' }
  | { kind: 'other'; account: SlotAccount }
  | { kind: 'unknown' };

export async function accountForPush(push: unknown): Promise<PushAccount> {
  const recipient = recipientOf(push);
  if (recipient === null) return { kind: 'active' };
  const account = accountOfUser(recipient);
  if (account?.slot === ACTIVE_SLOT) return { kind: 'active' };
  const userId = signedInUserId() ?? (await readSavedSession())?.user.id;
  if (userId === recipient) return { kind: 'active' };
  return account ? { kind: 'other', account } : { kind: 'unknown' };
}

async function post(
  identifier: string,
  record: MessageData,
  { slot, displayName }: SlotAccount,
): Promise<void> {
  const [isHidden] = await Promise.all([
    isChatHidden(record.conversationId, slot),
    initI18n(),
  ]);
  const names = [record.senderName, record.groupName].filter(Boolean);
  const from = !isHidden && names.length > 0 ? names : [APP_NAME];
  const saysMore = !isHidden && getShowMessageText(slot);
  await postNotification({
    identifier,
    title: [...from, displayName].join(' · '),
    body: saysMore ? labelOf(record) : newMessage(),
    data: { ...record, forAccountSlot: slot, withText: true },
    channel: 'message-other-account',
  });
}

const told = new Set<string>();

/** A push may come again, also after the system has ended the script. */
async function isTold(identifier: string): Promise<boolean> {
  if (told.has(identifier)) return true;
  told.add(identifier);
  const tray = await notifications.listAsync();
  return tray.some(({ request }) => request.identifier === identifier);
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
  const { conversationId, messageId } = record;
  // Two accounts of this phone may be in one chat.
  const identifier = `message:${messageId}:${account.userId}`;
  if (await isTold(identifier).catch(() => false)) return;
  bumpAccountAlerts(account.slot);
  await Promise.all([
    post(identifier, record, account).catch(report('post a notification')),
    callFor(account, 'mark_messages_delivered', {
      target_conversation: conversationId,
      target_messages: [messageId],
    }).catch(report('say that a message came')),
  ]);
}
