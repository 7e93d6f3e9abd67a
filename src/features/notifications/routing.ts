import { notifications } from '../../platform/notifications';
import type { NotificationResponse } from '../../platform/notifications.types';
import { switchToSlot } from '../../services/accountSwitch';
import { trayDataOf } from '../../services/pushRecords';
import { dismissAlerts } from '../../store/dialogs';
import { showToast } from '../../store/toasts';
import type { ConversationParams } from '../chat/openConversation';
import { whyNotSwitched } from '../settings/whyNotSwitched';
import { accountForPush } from './otherAccounts';
import { handleQuickReplyResponse } from './quickReply';

type OpenChat = (chat: ConversationParams) => void;

/** Leads to the chat that a notification is about, in whichever account it is. */
async function follow(
  { notification }: NotificationResponse,
  open: OpenChat,
): Promise<void> {
  const { conversationId, groupName, senderName } = trayDataOf(notification);
  if (!conversationId) return;
  const name = groupName ?? senderName;
  const recipient = await accountForPush(notification);
  if (recipient.kind === 'active') {
    dismissAlerts();
    open({ id: conversationId, initialName: name });
  } else if (recipient.kind === 'other')
    await switchToSlot(recipient.account.slot, {
      type: 'open_chat',
      conversationId,
      name,
    }).catch((error: unknown) => showToast(whyNotSwitched(error), 'error'));
}

/**
 * Does what is asked for by a tap or an answer in a notification, also by the tap
 * that started the application, until the returned function is called.
 */
export function startNotificationRouting(open: OpenChat): () => void {
  async function act(response: NotificationResponse): Promise<void> {
    try {
      if (await handleQuickReplyResponse(response)) return;
      await follow(response, open);
    } catch (error) {
      console.warn('[push] Could not act on the notification:', error);
    }
  }
  const earlier = notifications.takeLastResponse();
  if (earlier) void act(earlier);
  return notifications.onResponse((response) => void act(response));
}
