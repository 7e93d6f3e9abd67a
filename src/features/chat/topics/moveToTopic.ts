import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { parseTopicTag, withTopicTag } from '../../../sync/topics';
import { EditRefused, editMessage } from '../sending/changeMessage';

/** What a message says in another topic, or in none. */
export function wordsIn(topic: string | null, { content }: Message): string {
  const body = parseTopicTag(content)?.body ?? content ?? '';
  return withTopicTag(topic, body).trim();
}

/** `topic`: null takes it out of the one it is in. */
export async function moveToTopic(
  message: Message,
  topic: string | null,
): Promise<void> {
  const words = wordsIn(topic, message);
  if (words === (message.content ?? '').trim()) return;
  try {
    await editMessage(message, words);
    showToast(
      topic === null
        ? t('chat', 'takenOut')
        : t('chat', 'movedToTopic', { topic }),
      'success',
    );
  } catch (error) {
    console.warn('[Conversation] Move to topic failed:', error);
    showAlert(
      t('chat', 'moveMessageFailed'),
      error instanceof EditRefused
        ? error.message
        : t('chat', 'checkConnection'),
    );
  }
}
