import { t } from '../i18n';
import { callDevice } from '../platform/callDevice';
import type { RingingCall } from '../platform/callDevice.types';
import { notifications } from '../platform/notifications';
import { isChatHidden } from '../services/lockedChats';
import {
  CALL_CATEGORY,
  postNotification,
} from '../services/notificationChannels';
import { trayDataOf } from '../services/pushRecords';
import { signedInUserId } from '../services/signedInUser';

/** One that is taken away before it is there would come back. */
let turn: Promise<void> = Promise.resolve();

function inTurn(job: () => Promise<void>): void {
  turn = turn
    .then(job)
    .catch((error: unknown) =>
      console.warn('[calls] Could not change the notification:', error),
    );
}

const recordOf = ({ conversationId, invitationId }: RingingCall) => ({
  conversationId,
  invitationId,
  recipientId: signedInUserId() ?? undefined,
});

/**
 * Tells of a call while the application isn't in front, with buttons to answer and
 * decline it. True: the phone rings for it by itself.
 */
export function showIncomingCall(call: RingingCall): boolean {
  if (callDevice.showIncomingCallNotification(call)) return true;
  const { conversationId, callerName, isVideo } = call;
  inTurn(() =>
    postNotification({
      identifier: `call:${conversationId}`,
      title: callerName,
      body: t('callNotification', isVideo ? 'video' : 'voice'),
      data: { kind: 'call', ...recordOf(call) },
      category: CALL_CATEGORY,
      channel: 'calls-ringtone-v2',
    }),
  );
  return false;
}

/** Calls to the phone's other accounts go on ringing. */
async function dismissOwn(): Promise<void> {
  const userId = signedInUserId();
  for (const shown of await notifications.listAsync()) {
    const { kind, recipientId = userId } = trayDataOf(shown);
    if (kind === 'call' && recipientId === userId)
      await notifications.dismissAsync(shown.request.identifier);
  }
}

export function hideIncomingCall(): void {
  callDevice.cancelIncomingCallNotification();
  inTurn(dismissOwn);
}

/** Stays until the person opens the application. */
export function tellOfMissedCall(call: RingingCall): void {
  const { conversationId, callerName, invitationId } = call;
  inTurn(async () => {
    const isHidden = await isChatHidden(conversationId);
    await postNotification({
      identifier: `missed-call:${invitationId ?? conversationId}`,
      title: isHidden
        ? t('calls', 'missedCall')
        : t('callNotification', 'missed', { name: callerName }),
      body: t('callNotification', 'seeCalls'),
      data: { kind: 'missed_call', ...recordOf(call) },
      channel: 'missed-calls',
    });
  });
}
