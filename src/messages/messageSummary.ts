import { lockedState } from '../crypto/placeholders';
import type { Message, MessageType } from '../database/records';
import { t } from '../i18n';
import { parseStatusReply } from './statusReply';
import { systemSummary } from './systemMessage';
import { typeLabel } from './typeLabel';

const MARKS: Partial<Record<MessageType, string>> = {
  image: '📷',
  video: '🎬',
  view_once_image: '📷',
  view_once_voice: '🎤',
  voice: '🎤',
  document: '📄',
  location: '📍',
};

/**
 * What a message reads outside its chat, in a line or two: in quotes, sheets,
 * banners and every search.
 */
export function messageSummary(message: Message): string {
  const { messageType, content, deletedAt } = message;
  if (deletedAt) return t('bubble', 'deleted');
  if (lockedState(message)) return `🔒 ${t('preview', 'encrypted')}`;
  if (messageType === 'system') return systemSummary(message);
  const label = typeLabel(messageType);
  if (label === null) {
    const statusReply = parseStatusReply(content);
    if (!statusReply) return content ?? '';
    return statusReply.body || t('bubble', 'statusReply');
  }
  const caption =
    messageType === 'image' || messageType === 'video' ? content?.trim() : '';
  const mark = MARKS[messageType];
  return mark ? `${mark} ${caption || label}` : caption || label;
}
