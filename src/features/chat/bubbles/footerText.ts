import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { alongLayout } from '../../../messages/textDirection';
import { formatClockTime } from '../../../utils/formatDate';

/** What stands in a bubble's corner, before the mark of its delivery. */
export function footerText(
  {
    syncStatus,
    editedAt,
    createdAt,
    imported,
  }: Pick<Message, 'syncStatus' | 'editedAt' | 'createdAt' | 'imported'>,
  { canRetry }: { canRetry: boolean },
): string {
  if (syncStatus === 'failed')
    return t('bubble', canRetry ? 'notSentRetry' : 'notSent');
  const time = formatClockTime(createdAt);
  // The time may end in an Arabic word, which belongs to it.
  if (imported)
    return alongLayout(`${t('bubble', 'whatsappPrefix')}\u2068${time}\u2069`);
  return editedAt ? t('bubble', 'editedPrefix') + time : time;
}

const SPACES_A_SIGN = 2.3;
const SPACES_BETWEEN = 3;
const SPACES_OF_MARK = 8;

/**
 * Ends a text with as much room as the footer over its last line takes, so that
 * nothing has to be measured. In a font of size 10.
 */
export function footerRoom(footer: string, hasMark: boolean): string {
  const signs = footer.replace(/\p{Cf}/gu, '').length;
  const spaces =
    Math.ceil(signs * SPACES_A_SIGN) +
    SPACES_BETWEEN +
    (hasMark ? SPACES_OF_MARK : 0);
  return '\u00a0'.repeat(spaces);
}
