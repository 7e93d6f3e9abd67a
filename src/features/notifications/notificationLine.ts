import type { MessageType } from '../../database/records';
import { t } from '../../i18n';
import { parseStatusReply } from '../../messages/statusReply';
import { withPhoneNumbersInOrder } from '../../messages/textDirection';
import { typeLabel } from '../../messages/typeLabel';
import type { PushRecord } from '../../services/pushRecords';

const MARKS = {
  image: '📷 ',
  video: '🎥 ',
  voice: '🎤 ',
  view_once_image: '📷 ',
  view_once_voice: '🎤 ',
  document: '📄 ',
  location: '📍 ',
  checklist: '✅ ',
  game: '🎮 ',
  gif: '',
  sticker: '',
  poll: '',
  event: '',
};

/** Where nobody may know more, or nobody does yet. */
export const newMessage = () => t('notification', 'newMessage');

const isMarked = (type: string): type is keyof typeof MARKS =>
  Object.hasOwn(MARKS, type);

/** All that can be said of a message before it is here: what kind it is. */
export const labelOf = ({ messageType = '' }: PushRecord): string =>
  isMarked(messageType)
    ? `${MARKS[messageType]}${typeLabel(messageType)}`
    : newMessage();

const LONGEST = 240;

/** A letter of two halves must not lose one. */
const shorten = (line: string): string =>
  line.length > LONGEST
    ? `${line.slice(0, LONGEST - 1).replace(/[\ud800-\udbff]$/, '')}…`
    : line;

const asShown = (words: string): string =>
  withPhoneNumbersInOrder(shorten(words));

function textOf(content: string | null): string | null {
  const reply = parseStatusReply(content);
  if (!reply) return content?.trim() || null;
  return reply.body.trim() || t('bubble', 'statusReply');
}

/** What a message says. Null: its label says all that a notification should. */
export function notificationLine(
  type: MessageType,
  content: string | null,
): string | null {
  switch (type) {
    case 'text': {
      const text = textOf(content);
      return text && asShown(text);
    }
    case 'image':
    case 'video':
    case 'document': {
      const caption = content?.trim();
      return caption
        ? asShown(`${MARKS[type]}${caption}`)
        : labelOf({ messageType: type });
    }
    case 'voice':
    case 'gif':
    case 'sticker':
    case 'location':
      return labelOf({ messageType: type });
    default:
      return null;
  }
}
