import { useEffect } from 'react';
import { useStore } from 'zustand';

import { useLater } from '../../../components/useLater';
import { useTranslation } from '../../../i18n';
import type { ChosenTopic } from '../openChat/chatTopics';
import { InsteadOfMessages } from './EmptyChat';

/** Most chats are looked through sooner. */
const WORTH_SAYING_MS = 300;

/** Looks for the first message of a topic, and says so when there is none. */
export function EmptyTopic({ topic: { name, feed } }: { topic: ChosenTopic }) {
  const { t } = useTranslation();
  const mayHaveMore = useStore(feed.store, ({ hasOlder }) => hasOlder);
  useEffect(() => void feed.loadOlder(), [feed]);
  const isWorthSaying = useLater(WORTH_SAYING_MS);
  if (mayHaveMore)
    return (
      isWorthSaying && (
        <InsteadOfMessages loading title={t('chat', 'searching')} />
      )
    );
  return (
    <InsteadOfMessages
      icon="pricetag-outline"
      title={`#${name}`}
      message={t('conversation', 'topicEmpty', { topic: name })}
    />
  );
}
