import { useStore } from 'zustand';

import { OptionsSheet } from '../../../components/OptionsSheet';
import type { Message } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { messageHasTopic, parseTopicTag } from '../../../sync/topics';
import type { ChatTopics } from '../openChat/chatTopics';
import { moveToTopic, wordsIn } from './moveToTopic';

type Props = {
  /** Null while the sheet is closed. */
  message: Message | null;
  topics: ChatTopics;
  onClose: () => void;
  onMoved: (message: Message) => void;
};

/** No topic is called like this. */
const NONE = '#';

export function MoveToTopicSheet({ message, topics, onClose, onMoved }: Props) {
  const { t } = useTranslation();
  const known = useStore(topics.store, (state) => state.known);
  const options = known.map(({ name }) => ({
    key: name,
    label: `#${name}`,
    selected: messageHasTopic(message?.content, name),
  }));
  // A text never becomes empty.
  const canBeOutside =
    message !== null &&
    (message.messageType !== 'text' || wordsIn(null, message) !== '');
  return (
    <OptionsSheet
      visible={message !== null}
      title={t('messageActions', 'topic')}
      options={[
        ...options,
        ...(canBeOutside
          ? [
              {
                key: NONE,
                label: t('chat', 'noTopic'),
                selected: !parseTopicTag(message.content),
              },
            ]
          : []),
      ]}
      onSelect={(key) => {
        if (message)
          void moveToTopic(message, key === NONE ? null : key).then(() =>
            onMoved(message),
          );
      }}
      onClose={onClose}
    />
  );
}
