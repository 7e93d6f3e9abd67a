import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { processQueueOnce } from '../../../sync/messageQueue';
import { insertOutgoingMessage } from '../../../sync/outgoingMessages';
import { writtenText } from './writtenText';

/** Sends a message's text again, as this person's own, into another chat. */
export async function forwardMessage(
  message: Message,
  conversationId: string,
  senderId: string,
): Promise<void> {
  try {
    await insertOutgoingMessage({
      conversationId,
      senderId,
      content: writtenText(message),
    });
    void processQueueOnce();
    showToast(t('chat', 'forwarded'), 'success');
  } catch (error) {
    console.warn('[Conversation] Forward failed:', error);
    showAlert(t('chat', 'forwardFailed'), t('chat', 'forwardWrong'));
  }
}
