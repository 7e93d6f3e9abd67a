import { t } from '../../../i18n';
import { showToast } from '../../../store/toasts';
import { withTopicTag } from '../../../sync/topics';
import type { OpenChat } from '../openChat/openChat';
import { sendText } from '../sending/sendText';

/**
 * Chooses a new topic and says so in the chat: that is how the others learn of
 * it. False when nothing is left of the name.
 */
export async function createTopic(
  { id, ownUserId, topics }: OpenChat,
  typed: string,
): Promise<boolean> {
  const name = await topics.create(typed);
  if (name === null) return false;
  const content = withTopicTag(name, t('conversation', 'topicCreated'));
  sendText(topics.outgoing, {
    conversationId: id,
    senderId: ownUserId,
    content,
  }).catch((error: unknown) => {
    console.warn('[Conversation] Could not announce a topic:', error);
    showToast(t('chat', 'topicFailed'), 'error');
  });
  return true;
}
