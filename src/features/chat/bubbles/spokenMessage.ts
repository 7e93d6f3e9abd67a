import type { Message, SyncStatus } from '../../../database/records';
import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';
import { formatDuration } from '../../../media/formats';
import { messageSummary } from '../../../messages/messageSummary';

const STATUS: Record<SyncStatus, PlainKey<'bubble'>> = {
  sending: 'sendingShort',
  sent: 'sent',
  delivered: 'delivered',
  read: 'read',
  failed: 'notSentRetry',
};

/** How far an own message has come. */
export const spokenStatus = (status: SyncStatus): string =>
  t('bubble', STATUS[status]);

type Told = {
  senderName: string | null;
  isOwn: boolean;
  /** How long there is to hear or to watch. */
  durationMs?: number | null;
  /** Whose task it is. */
  taskLabel?: string;
  /** What is heard in it, if it was written out. */
  transcript?: string | null;
  footer: string;
};

/** A message as a screen reader says it: who, what, when and how far it came. */
export function spokenMessage(
  message: Message,
  { senderName, isOwn, durationMs, transcript, taskLabel, footer }: Told,
): string {
  const { syncStatus, imported } = message;
  const who = isOwn ? t('chat', 'you') : senderName;
  const said = messageSummary(message);
  const status =
    isOwn && !imported && syncStatus !== 'failed'
      ? spokenStatus(syncStatus)
      : null;
  const length = durationMs ? formatDuration(durationMs) : null;
  return [
    who ? `${who}: ${said}` : said,
    length,
    transcript,
    taskLabel,
    footer,
    status,
  ]
    .filter(Boolean)
    .join(', ');
}
