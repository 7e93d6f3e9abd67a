import { lockedState } from '../crypto/placeholders';
import { kindOf } from '../database/messageKinds';
import type { Message } from '../database/records';
import { t } from '../i18n';
import { parseStatusReply } from './statusReply';
import { systemSummary } from './systemMessage';
import { marked, typeLabel } from './typeLabel';

/**
 * What a message reads outside its chat, in a line or two: in quotes, sheets,
 * banners and every search.
 */
export function messageSummary(message: Message): string {
  const { messageType, content, deletedAt } = message;
  if (deletedAt) return t('bubble', 'deleted');
  if (lockedState(message)) return `🔒 ${t('preview', 'encrypted')}`;
  if (messageType === 'system') return systemSummary(message);
  if (messageType === 'text') {
    const statusReply = parseStatusReply(content);
    if (!statusReply) return content ?? '';
    return statusReply.body || t('bubble', 'statusReply');
  }
  const { hasWords, quoteMark } = kindOf(messageType);
  const caption = hasWords ? content?.trim() : '';
  // Only what a newer release sends has no name here.
  const label = typeLabel(messageType) ?? t('chat', 'message');
  return marked(quoteMark, caption || label);
}
