import { lockedState } from '../../../crypto/placeholders';
import type { Message } from '../../../database/records';
import { messageSummary } from '../../../messages/messageSummary';
import { parseTopicTag, withTopicTag } from '../../../sync/topics';
import { cardTitle } from '../text/cardTitle';

/** What a message reads on a list of tasks. Those keep its topic for the answer. */
export function taskTitle(message: Message): string {
  const words = messageSummary(message);
  if (lockedState(message)) return words;
  if (message.messageType !== 'text') return cardTitle(message) || words;
  const tag = parseTopicTag(message.content);
  return withTopicTag(tag?.body ? tag.topic : null, words);
}
