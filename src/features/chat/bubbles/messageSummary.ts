import { lockedState } from '../../../crypto/placeholders';
import type { Message, MessageType } from '../../../database/records';
import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';
import { parseStatusReply } from '../../status/statusReply';

type Label = { mark?: string; text: PlainKey<'preview'> };

const LABELS: Partial<Record<MessageType, Label>> = {
  image: { mark: '📷', text: 'photo' },
  video: { mark: '🎬', text: 'video' },
  view_once_image: { mark: '📷', text: 'viewOncePhoto' },
  view_once_voice: { mark: '🎤', text: 'viewOnceVoice' },
  voice: { mark: '🎤', text: 'voiceMessage' },
  document: { mark: '📄', text: 'document' },
  location: { mark: '📍', text: 'location' },
  poll: { text: 'poll' },
  event: { text: 'event' },
  checklist: { text: 'checklist' },
  game: { text: 'game' },
  gif: { text: 'gif' },
  sticker: { text: 'sticker' },
};

/** What a message says, in a line or two: for quotes, sheets and banners. */
export function messageSummary(message: Message): string {
  const { messageType, content, deletedAt } = message;
  if (deletedAt) return t('bubble', 'deleted');
  if (lockedState(message)) return `🔒 ${t('preview', 'encrypted')}`;
  const label = LABELS[messageType];
  if (!label) {
    const statusReply = parseStatusReply(content);
    if (!statusReply) return content ?? '';
    return statusReply.body || t('bubble', 'statusReply');
  }
  const caption =
    messageType === 'image' || messageType === 'video' ? content?.trim() : '';
  const text = caption || t('preview', label.text);
  return label.mark ? `${label.mark} ${text}` : text;
}
