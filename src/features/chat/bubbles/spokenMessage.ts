import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import { parseRichText } from '../text/richText';
import { messageSummary } from './messageSummary';

const STATUS = {
  sending: 'sendingShort',
  sent: 'sent',
  delivered: 'delivered',
  read: 'read',
} as const;

type Told = { senderName: string | null; isOwn: boolean; footer: string };

/** A message as a screen reader says it: who, what, when and how far it came. */
export function spokenMessage(
  message: Message,
  { senderName, isOwn, footer }: Told,
): string {
  const { syncStatus } = message;
  const who = isOwn ? t('chat', 'you') : senderName;
  // Without the signs that make words bold or struck through.
  const said = parseRichText(messageSummary(message))
    .map(({ text }) => text)
    .join('');
  const status =
    isOwn && syncStatus !== 'failed' ? t('bubble', STATUS[syncStatus]) : null;
  return [who ? `${who}: ${said}` : said, footer, status]
    .filter(Boolean)
    .join(', ');
}
