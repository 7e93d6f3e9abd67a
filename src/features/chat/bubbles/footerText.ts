import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { alongLayout } from '../../../messages/textDirection';
import { cutWhole } from '../../../utils/cutWhole';
import { formatClockTime } from '../../../utils/formatDate';

/** The corner has no room for more. */
const LONGEST_NAME = 16;

function shortened(name: string): string {
  const short = cutWhole(name, LONGEST_NAME);
  return short === name ? name : `${short.trimEnd()}…`;
}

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
  if (imported) {
    const who = imported.broughtBy;
    const name = who ? `\u2068${shortened(who)}\u2069 · ` : '';
    return alongLayout(
      `${t('bubble', 'whatsappPrefix')}${name}\u2068${time}\u2069`,
    );
  }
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
