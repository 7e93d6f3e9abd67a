import { lockedState } from '../crypto/placeholders';
import { kindOf } from '../database/messageKinds';
import type { Message } from '../database/records';
import { t } from '../i18n';
import { plainWords } from './plainWords';
import { parseStatusReply } from './statusReply';
import { systemSummary } from './systemMessage';
import { marked, typeLabel } from './typeLabel';
import { parseInvite } from './watchInvite';

/** Null for a text that doesn't invite to a video. */
export const inviteSummary = (content: string | null): string | null =>
  parseInvite(content) && marked('🎬', t('nav', 'watchTogether'));

/** A text, which may hold no more than a topic, or than a status that it answers. */
export const textSummary = (content: string | null): string =>
  inviteSummary(content) ||
  plainWords(content) ||
  (parseStatusReply(content) ? t('bubble', 'statusReply') : (content ?? ''));

/**
 * What a message reads outside its chat, in a line or two: in quotes, sheets,
 * banners and every search.
 */
export function messageSummary(message: Message): string {
  const { messageType, content, deletedAt } = message;
  if (deletedAt) return t('bubble', 'deleted');
  const sealed = lockedState(message);
  if (sealed === 'notEncrypted') return t('bubble', sealed);
  if (sealed) return `🔒 ${t('preview', 'encrypted')}`;
  if (messageType === 'system') return systemSummary(message);
  if (message.bringsHistory) return t('bubble', 'movedTitle');
  // Signs of ours are mere letters there.
  if (message.imported) return content ?? '';
  if (messageType === 'text') return textSummary(content);
  const { hasWords, quoteMark } = kindOf(messageType);
  const caption = hasWords ? plainWords(content) : '';
  // Only what a newer release sends has no name here.
  const label = typeLabel(messageType) ?? t('chat', 'message');
  return marked(quoteMark, caption || label);
}
