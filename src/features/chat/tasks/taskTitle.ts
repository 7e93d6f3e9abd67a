import { lockedState } from '../../../crypto/placeholders';
import type { Message } from '../../../database/records';
import { messageSummary } from '../../../messages/messageSummary';
import { parseTopicTag, withTopicTag } from '../../../sync/topics';
import {
  readChecklistContent,
  readEventContent,
  readPollContent,
} from '../../productivity/itemContents';

/** What people called a card of theirs; empty for anything else. */
function cardTitle({ messageType, content }: Message): string {
  switch (messageType) {
    case 'poll':
      return readPollContent(content).question;
    case 'event':
      return readEventContent(content).title;
    case 'checklist':
      return readChecklistContent(content).title;
    default:
      return '';
  }
}

/** What a message reads on a list of tasks. Those keep its topic for the answer. */
export function taskTitle(message: Message): string {
  const words = messageSummary(message);
  if (lockedState(message)) return words;
  if (message.messageType !== 'text') return cardTitle(message) || words;
  const tag = parseTopicTag(message.content);
  return withTopicTag(tag?.body ? tag.topic : null, words);
}
