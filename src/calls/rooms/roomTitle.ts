import { t } from '../../i18n';
import type { Room } from './roomStore';

/** Whoever makes a call without a chat has no words of their own on others' phones. */
export const titleOf = ({
  conversationId,
  title,
}: Pick<Room, 'conversationId' | 'title'>): string =>
  (conversationId && title) || t('chat', 'groupCall');
