import type { MessageType } from '../database/records';
import { t } from '../i18n';
import type { PlainKey } from '../i18n/types';

const LABELS: Record<
  Exclude<MessageType, 'text' | 'system'>,
  PlainKey<'preview'>
> = {
  image: 'photo',
  video: 'video',
  voice: 'voiceMessage',
  view_once_image: 'viewOncePhoto',
  view_once_voice: 'viewOnceVoice',
  document: 'document',
  location: 'location',
  poll: 'poll',
  event: 'event',
  checklist: 'checklist',
  game: 'game',
  gif: 'gif',
  sticker: 'sticker',
};

/** What a message is called where it has no words; null where it is words. */
export const typeLabel = (type: MessageType): string | null =>
  type === 'text' || type === 'system' ? null : t('preview', LABELS[type]);
