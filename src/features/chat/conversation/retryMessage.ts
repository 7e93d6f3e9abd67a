import { retryFailedMessage } from '../../../database/dao/outboxDao';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { chatsChanged } from '../../../sync/chatChanges';
import { processQueueOnce } from '../../../sync/messageQueue';

/** Sends again what the server refused. */
export async function retryMessage(message: Message): Promise<void> {
  try {
    await retryFailedMessage(message.clientMessageId);
    chatsChanged([message.conversationId]);
    void processQueueOnce();
  } catch (error) {
    const reason = error instanceof Error ? error.message : '';
    showToast(reason || t('chat', 'retryFailed'), 'error');
  }
}
