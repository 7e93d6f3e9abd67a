import { isAnyCallOn } from '../../calls/anyCall';
import { CallManager } from '../../calls/CallManager';
import {
  hideCallOfOther,
  notificationsSettled,
  showIncomingCall,
  tellOfMissedCall,
} from '../../calls/incomingNotification';
import { startRinging, stopRinging } from '../../calls/ringTone';
import { takeRoomInvite } from '../../calls/rooms/roomInvitations';
import { initI18n } from '../../i18n';
import type { RingingCall } from '../../platform/callDevice.types';
import { notifications } from '../../platform/notifications';
import type { NotificationResponse } from '../../platform/notifications.types';
import {
  bumpAccountAlerts,
  type SlotAccount,
} from '../../services/accountSlots';
import { APP_NAME, DECLINE_ACTION } from '../../services/notificationChannels';
import {
  type PushRecord,
  pushRecordsOf,
  trayDataOf,
} from '../../services/pushRecords';
import { serverNow } from '../../services/serverClock';
import { signedInUserId } from '../../services/signedInUser';
import { readyAccount } from '../../sync/withoutScreens';
import { accountForPush, type PushAccount } from './otherAccounts';

/** Calls that ring for other accounts of the phone, and what ends each. */
const ringing = new Map<string, (isMissed: boolean) => void>();

/** Only its own application takes the call: until then the phone rings for it. */
async function ringForOther(
  record: PushRecord,
  account: SlotAccount,
): Promise<void> {
  const { conversationId, invitationId, callerName, callType } = record;
  if (!conversationId || !invitationId || ringing.has(invitationId)) return;
  const call: RingingCall = {
    conversationId,
    invitationId,
    callerName: callerName || APP_NAME,
    isVideo: callType === 'video',
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  ringing.set(invitationId, (isMissed) => {
    clearTimeout(timer);
    ringing.delete(invitationId);
    if (ringing.size === 0 && !isAnyCallOn()) stopRinging();
    hideCallOfOther(invitationId);
    if (isMissed) tellOfMissedCall(call, account);
  });
  await initI18n();
  bumpAccountAlerts(account.slot);
  // The caller gave up meanwhile.
  if (!ringing.has(invitationId)) return;
  const left = Date.parse(record.expiresAt ?? '') - serverNow().getTime();
  const end = () => ringing.get(invitationId)?.(true);
  if (!(left > 0)) return end();
  if (showIncomingCall(call, account)) ringing.delete(invitationId);
  else {
    timer = setTimeout(end, left);
    if (!isAnyCallOn()) await startRinging('incoming');
  }
}

function stopFor({ kind }: PushAccount, invitationId: string | null): void {
  if (invitationId === null) return;
  const end = ringing.get(invitationId);
  if (end) end(true);
  // The page was loaded anew since it began to ring.
  else if (kind === 'other') hideCallOfOther(invitationId);
}

async function tellOfRoom(
  record: PushRecord,
  recipient: PushAccount,
): Promise<void> {
  const { roomId, callType, groupName, callerName, conversationId } = record;
  if (!roomId) return;
  const invite = {
    roomId,
    callType: callType === 'video' ? 'video' : 'audio',
    title: groupName ?? '',
    fromName: callerName || APP_NAME,
    conversationId: conversationId ?? '',
  } as const;
  if (recipient.kind === 'other') {
    await initI18n();
    takeRoomInvite(invite, recipient.account);
  } else if (
    recipient.kind === 'active' &&
    (await readyAccount().catch(signedInUserId)) !== null
  )
    takeRoomInvite(invite);
}

/** False when a push isn't about a call. */
export async function handleCallPush(
  push: unknown,
  recipient: PushAccount,
): Promise<boolean> {
  const record = pushRecordsOf(push).find(
    ({ kind }) =>
      kind === 'call' || kind === 'call_cancel' || kind === 'group_call',
  );
  if (!record) return false;
  const { kind, invitationId = null } = record;
  if (kind === 'group_call') await tellOfRoom(record, recipient);
  else if (kind === 'call_cancel') stopFor(recipient, invitationId);
  else if (recipient.kind === 'other')
    await ringForOther(record, recipient.account);
  else if (recipient.kind === 'active')
    await CallManager.recoverPendingInvitation({ invitationId });
  await notificationsSettled();
  return true;
}

const isDecline = (response: unknown): response is NotificationResponse =>
  (response as Partial<NotificationResponse>).actionIdentifier ===
  DECLINE_ACTION;

/** False when nobody pressed the button that declines a call. */
export async function handleDecline(response: unknown): Promise<boolean> {
  if (!isDecline(response)) return false;
  const { notification } = response;
  await notifications.dismissAsync(notification.request.identifier);
  const { conversationId, invitationId = null } = trayDataOf(notification);
  const recipient = await accountForPush(notification);
  if (recipient.kind === 'other') ringing.get(invitationId ?? '')?.(false);
  else if (conversationId && (await readyAccount()) !== null)
    await CallManager.declineFromNotification(conversationId, invitationId);
  return true;
}
