import { t } from '../i18n';
import { messages } from '../i18n/en/messages';

type OwnReason = keyof typeof messages.refusal;

const PREFIX = 'phone:';

/** What the phone itself finds is kept by name, and said in the reader's language. */
export const ownReason = (name: OwnReason): string => PREFIX + name;

const isOwnReason = (name: string): name is OwnReason =>
  name in messages.refusal;

/** The stored reason as people read it; the server's words stay as they are. */
export function refusalText(reason: string | null): string | null {
  const name = reason?.startsWith(PREFIX) ? reason.slice(PREFIX.length) : '';
  return isOwnReason(name) ? t('refusal', name) : reason;
}
