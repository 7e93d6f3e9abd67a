import { callEntryLabel, parseCallEntry } from '../../../calls/callEntry';
import type {
  ConversationPreview,
  MessageType,
} from '../../../database/records';
import { t } from '../../../i18n';
import { parseStatusReply } from '../../status/statusReply';
import { isRtlText } from '../text/textDirection';

const BODIES: Partial<
  Record<MessageType, (preview: ConversationPreview) => string>
> = {
  text: textBody,
  image: ({ lastContent }) => lastContent?.trim() || t('preview', 'photo'),
  video: ({ lastContent }) => lastContent?.trim() || t('preview', 'video'),
  voice: () => t('preview', 'voiceMessage'),
  view_once_image: () => t('preview', 'viewOncePhoto'),
  view_once_voice: () => t('preview', 'viewOnceVoice'),
  document: ({ fileName }) => fileName || t('preview', 'document'),
  location: () => t('preview', 'location'),
  poll: () => `📊 ${t('preview', 'poll')}`,
  event: () => `📅 ${t('preview', 'event')}`,
  checklist: () => `✅ ${t('preview', 'checklist')}`,
  game: () => `🎮 ${t('preview', 'game')}`,
  gif: () => t('preview', 'gif'),
  sticker: () => t('preview', 'sticker'),
};

function textBody({ lastContent, lastContentLocked }: ConversationPreview) {
  if (lastContent) return parseStatusReply(lastContent)?.body || lastContent;
  return lastContentLocked ? `🔒 ${t('preview', 'encrypted')}` : '';
}

function writerOf(preview: ConversationPreview): string | null {
  if (preview.isLastOwn) return t('preview', 'ownPrefix');
  return preview.kind === 'group' ? preview.lastSenderName : null;
}

/** What a chat's row says of its last message, or the draft that waits in it. */
export function previewLabel(preview: ConversationPreview): string {
  if (preview.draft) return preview.draft;
  const { lastMessageType: type, lastContent, isLastOwn } = preview;
  if (type === 'system') {
    const call = parseCallEntry(lastContent);
    return call ? callEntryLabel(call, isLastOwn) : '';
  }
  const body = (type && BODIES[type]?.(preview)) ?? '';
  const writer = writerOf(preview);
  return (writer ? labelled(writer, body) : body).trim();
}

/** Keeps the full stop of an English text at its end behind an Arabic name. */
export const labelled = (name: string, text: string): string =>
  text !== '' && isRtlText(text) !== isRtlText(name)
    ? `${name}: \u2068${text}\u2069`
    : `${name}: ${text}`;

/** The name, where the text behind it runs the other way, and the text. */
export function partsOf(line: string): [name: string, text: string] {
  const [, name = '', text = line] =
    /^(.+: )\u2068(.*)\u2069$/s.exec(line) ?? [];
  return [name, text];
}
