import type { ConversationPreview } from '../../../database/records';
import { t } from '../../../i18n';
import { formatListTime } from '../../../utils/date';
import { spokenStatus } from '../bubbles/spokenMessage';
import { isMuted } from './isMuted';
import { draftLabel } from './previewLabel';

type Told = {
  isVerified: boolean;
  /** What its row reads below the name. */
  line: string;
  /** In place of the last message. */
  isTyping: boolean;
};

function stateOf(chat: ConversationPreview): string | null {
  const { isLastOwn, lastSyncStatus, lastMessageType } = chat;
  if (!isLastOwn || !lastSyncStatus || lastMessageType === 'system')
    return null;
  return lastSyncStatus === 'failed'
    ? t('bubble', 'notSent')
    : spokenStatus(lastSyncStatus);
}

/** A chat's row as a screen reader says it, most important things first. */
export function spokenChat(
  chat: ConversationPreview,
  { isVerified, line, isTyping }: Told,
): string {
  const { title, unreadCount, lastMessageAt, pinnedAt } = chat;
  const isOfLastMessage = !isTyping && draftLabel(chat) === null;
  return [
    title || t('chatList', 'loadingName'),
    isVerified && t('misc', 'verified'),
    unreadCount > 0 && t('misc', 'unread', { count: unreadCount }),
    line,
    lastMessageAt && formatListTime(lastMessageAt),
    isOfLastMessage && stateOf(chat),
    isMuted(chat) && t('chatList', 'mutedChat'),
    pinnedAt && t('chatList', 'pinnedChat'),
  ]
    .filter(Boolean)
    .join(', ');
}
