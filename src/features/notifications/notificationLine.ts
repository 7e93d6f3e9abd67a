import { kindOf } from '../../database/messageKinds';
import type { Message } from '../../database/records';
import { t } from '../../i18n';
import { textSummary } from '../../messages/messageSummary';
import { plainWords } from '../../messages/plainWords';
import { withPhoneNumbersInOrder } from '../../messages/textDirection';
import { marked, typeLabel } from '../../messages/typeLabel';
import type { PushRecord } from '../../services/pushRecords';

/** Where nobody may know more, or nobody does yet. */
export const newMessage = () => t('notification', 'newMessage');

/** All that can be said of a message before it is here: what kind it is. */
export function labelOf({ messageType = '' }: PushRecord): string {
  const label = typeLabel(messageType);
  return label === null
    ? newMessage()
    : marked(kindOf(messageType).notificationMark, label);
}

const LONGEST = 240;

/** A letter of two halves must not lose one. */
const shorten = (line: string): string =>
  line.length > LONGEST
    ? `${line.slice(0, LONGEST - 1).replace(/[\ud800-\udbff]$/, '')}…`
    : line;

const asShown = (words: string): string =>
  withPhoneNumbersInOrder(shorten(words));

/** What a message says. Null: its label says all that a notification should. */
export function notificationLine({
  messageType: type,
  content,
  bringsHistory,
}: Pick<Message, 'messageType' | 'content' | 'bringsHistory'>): string | null {
  if (bringsHistory) return t('bubble', 'movedTitle');
  if (type === 'text') {
    const text = textSummary(content).trim();
    return text ? asShown(text) : null;
  }
  const { notificationSays, notificationMark } = kindOf(type);
  if (notificationSays === null) return null;
  const words = notificationSays === 'words' && plainWords(content);
  return words
    ? asShown(marked(notificationMark, words))
    : labelOf({ messageType: type });
}
