import { t } from '../../../i18n';
import { showAlert } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { topicKey } from '../../../sync/topics';
import type { ChatTopics } from '../openChat/chatTopics';

/** What can be done with a topic on this phone; its messages stay as they are. */
export function offerTopicOptions(topics: ChatTopics, name: string): void {
  const isArchived = topics.store
    .getState()
    .known.some(
      (topic) =>
        topic.archivedAt !== null && topicKey(topic.name) === topicKey(name),
    );
  const run = (change: () => Promise<void>) => () =>
    void change().catch((error: unknown) => {
      console.warn('[Conversation] Could not change a topic:', error);
      showToast(t('accountScreen', 'somethingWrong'), 'error');
    });
  showAlert(
    `#${name}`,
    t('conversation', 'topicOptionsBody', { topic: name }),
    [
      { text: t('common', 'cancel'), style: 'cancel' },
      {
        text: t('conversation', isArchived ? 'unarchiveTopic' : 'archiveTopic'),
        onPress: run(() => topics.archive(name, !isArchived)),
      },
      {
        text: t('conversation', 'removeTopic'),
        style: 'destructive',
        onPress: run(() => topics.remove(name)),
      },
    ],
  );
}
