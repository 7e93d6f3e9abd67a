import { useEffect } from 'react';
import { useStore } from 'zustand';

import { useTranslation } from '../../../i18n';
import { InsteadOfMessages } from '../conversation/EmptyChat';
import type { ChosenTopic } from './chatTopics';

/** Looks for the first message of a topic, and says so when there is none. */
export function EmptyTopic({ topic: { name, feed } }: { topic: ChosenTopic }) {
  const { t } = useTranslation();
  const mayHaveMore = useStore(feed.store, ({ hasOlder }) => hasOlder);
  useEffect(() => void feed.loadOlder(), [feed]);
  if (mayHaveMore)
    return <InsteadOfMessages loading title={t('chat', 'searching')} />;
  return (
    <InsteadOfMessages
      icon="pricetag-outline"
      title={`#${name}`}
      message={t('conversation', 'topicEmpty', { topic: name })}
    />
  );
}
