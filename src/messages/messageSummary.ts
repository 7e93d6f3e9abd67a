import { lockedState } from '../crypto/placeholders';
import { kindOf } from '../database/messageKinds';
import type { Message } from '../database/records';
import { t } from '../i18n';
import { plainWords } from './plainWords';
import { parseStatusReply } from './statusReply';
import { systemSummary } from './systemMessage';
import { marked, typeLabel } from './typeLabel';
import { parseInvite } from './watchInvite';

/**
 * A text, which may hold no more than a topic, or than a status that it answers, or
 * invite to a video.
 */
export function textSummary(content: string | null): string {
  if (parseInvite(content)) return marked('🎬', t('nav', 'watchTogether'));
  return (
    plainWords(content) ||
    (parseStatusReply(content) ? t('bubble', 'statusReply') : (content ?? ''))
  );
}

/**
 * What a message reads outside its chat, in a line or two: in quotes, sheets,
 * banners and every search.
 */
export function messageSummary(message: Message): string {
  const { messageType, content, deletedAt } = message;
  if (deletedAt) return t('bubble', 'deleted');
  if (lockedState(message)) return `🔒 ${t('preview', 'encrypted')}`;
  if (messageType === 'system') return systemSummary(message);
  if (messageType === 'text') return textSummary(content);
  const { hasWords, quoteMark } = kindOf(messageType);
  const caption = hasWords ? plainWords(content) : '';
  // Only what a newer release sends has no name here.
  const label = typeLabel(messageType) ?? t('chat', 'message');
  return marked(quoteMark, caption || label);
}
