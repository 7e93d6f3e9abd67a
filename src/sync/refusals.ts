import { OWN_REASON } from '../database/dao/messageRows';
import { t } from '../i18n';
import { messages } from '../i18n/en/messages';
import type { PlainKey } from '../i18n/types';
import { inReadersWords } from '../services/serverWords';
import { formatClockTime } from '../utils/formatDate';

type OwnReason = PlainKey<'refusal'>;

const SLOW_MODE = `${OWN_REASON}slowMode `;

/** The server's code for more than it takes from one account at the moment. */
export const SENT_MUCH = '53400';

/** What the phone itself finds is kept by name, and said in the reader's language. */
export const ownReason = (name: OwnReason): string => OWN_REASON + name;

/** `until`: when the next message can go out. */
export const heldBySlowMode = (until: Date): string =>
  SLOW_MODE + until.toISOString();

const isOwnReason = (name: string): name is OwnReason =>
  name in messages.refusal;

/** The stored reason as people read it. */
export function refusalText(reason: string | null): string | null {
  if (reason?.startsWith(SLOW_MODE))
    return t('refusal', 'slowMode', {
      time: formatClockTime(reason.slice(SLOW_MODE.length)),
    });
  const name = reason?.startsWith(OWN_REASON)
    ? reason.slice(OWN_REASON.length)
    : '';
  if (isOwnReason(name)) return t('refusal', name);
  return reason && inReadersWords(reason);
}
