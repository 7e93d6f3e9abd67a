import { retryFailedMessage } from '../../../database/dao/outboxDao';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { chatsChanged } from '../../../services/chatChanges';
import { processQueueOnce } from '../../../sync/messageQueue';
import { reasonOf } from '../../../utils/reasonOf';

/** Sends again what the server refused. */
export async function retryMessage(message: Message): Promise<void> {
  try {
    await retryFailedMessage(message.clientMessageId);
    chatsChanged([message.conversationId]);
    void processQueueOnce();
  } catch (error) {
    showToast(reasonOf(error, t('chat', 'retryFailed')), 'error');
  }
}
