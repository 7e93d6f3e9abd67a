import { retryFailedMessage } from '../../../database/dao/outboxDao';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { chatsChanged } from '../../../services/chatChanges';
import { showToast } from '../../../store/toasts';
import {
  isOutgoingFileHere,
  processMediaUploadQueueOnce,
} from '../../../sync/mediaUploadQueue';
import { processQueueOnce } from '../../../sync/messageQueue';
import { reasonOf } from '../../../utils/reasonOf';

/** Sends again what the server refused. */
export async function retryMessage({
  clientMessageId,
  conversationId,
}: Message): Promise<void> {
  try {
    const goesOut =
      (await isOutgoingFileHere(clientMessageId)) &&
      (await retryFailedMessage(clientMessageId));
    if (!goesOut) throw new Error(t('chat', 'fileGone'));
    chatsChanged([conversationId]);
    void processQueueOnce();
    void processMediaUploadQueueOnce();
  } catch (error) {
    showToast(reasonOf(error, t('chat', 'retryFailed')), 'error');
  }
}
