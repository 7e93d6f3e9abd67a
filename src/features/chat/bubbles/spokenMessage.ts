import type { Message, SyncStatus } from '../../../database/records';
import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';
import { formatDuration } from '../../../media/formats';
import { messageSummary } from '../../../messages/messageSummary';
import { type BubbleContent, readBubble } from './bubbleContent';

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
  /** What stands in its bubble. */
  content?: BubbleContent;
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

/** What it goes by, where its kind alone would say little. */
function nameIn(content: BubbleContent): string | null {
  switch (content.kind) {
    case 'poll':
      return content.poll.question;
    case 'event':
      return content.event.title;
    case 'checklist':
      return content.checklist.title;
    case 'gif':
    case 'sticker':
      return content.gif?.title ?? null;
    case 'text':
      // A topic alone is all that is said.
      return content.text && content.topic && `#${content.topic}`;
    case 'emoji':
    case 'media':
      return content.topic && `#${content.topic}`;
    default:
      return null;
  }
}

/** What it answers. An answered message has a button of its own. */
function statusIn(content: BubbleContent, isOwn: boolean): string | null {
  const status = content.kind === 'text' && content.statusReply;
  if (!status) return null;
  const whose = t('bubble', isOwn ? 'status' : 'youStatus');
  return `${whose}: ${status.preview}`;
}

/** A message as a screen reader says it: who, what, when and how far it came. */
export function spokenMessage(
  message: Message,
  {
    content = readBubble(message),
    senderName,
    isOwn,
    durationMs,
    transcript,
    taskLabel,
    footer,
  }: Told,
): string {
  const { syncStatus, imported } = message;
  const who = isOwn ? t('chat', 'you') : senderName;
  const said =
    content.kind === 'notice'
      ? t('bubble', content.notice)
      : messageSummary(message);
  const status =
    isOwn && !imported && syncStatus !== 'failed'
      ? spokenStatus(syncStatus)
      : null;
  const length = durationMs ? formatDuration(durationMs) : null;
  return [
    who ? `${who}: ${said}` : said,
    nameIn(content),
    statusIn(content, isOwn),
    length,
    transcript,
    taskLabel,
    footer,
    status,
  ]
    .filter(Boolean)
    .join(', ');
}
