import { kindOf } from '../../../database/messageKinds';
import type {
  ConversationPreview,
  MessageType,
} from '../../../database/records';
import { t } from '../../../i18n';
import { isHistoryFile } from '../../../media/historyBundle';
import { inviteSummary } from '../../../messages/messageSummary';
import { plainWords } from '../../../messages/plainWords';
import { isRtlText } from '../../../messages/textDirection';
import { marked, typeLabel } from '../../../messages/typeLabel';
import { layoutDirection } from '../../../platform/layoutDirection';
import { callEntryLabel, parseCallEntry } from '../../../services/callEntry';

/** No row has room for more, and a text full of marks takes long to read. */
const LONGEST = 1_000;
const beginningOf = ({ lastContent }: ConversationPreview) =>
  lastContent?.slice(0, LONGEST);

/** What the message itself says, rather than what it is. */
function ownWords(type: MessageType, preview: ConversationPreview): string {
  if (type === 'text') return textBody(preview);
  if (isHistoryFile(preview.fileName)) return t('bubble', 'movedTitle');
  const words = kindOf(type).hasWords ? plainWords(beginningOf(preview)) : '';
  return words || (preview.fileName ?? '');
}

function bodyOf(preview: ConversationPreview): string {
  const { lastMessageType: type } = preview;
  if (!type) return '';
  return (
    ownWords(type, preview) ||
    marked(kindOf(type).listMark, typeLabel(type) ?? '')
  );
}

function textBody(preview: ConversationPreview): string {
  const text = beginningOf(preview);
  if (text) return inviteSummary(text) || plainWords(text) || text;
  return preview.lastContentLocked ? `🔒 ${t('preview', 'encrypted')}` : '';
}

function writerOf(preview: ConversationPreview): string | null {
  if (preview.isLastOwn) return t('preview', 'ownPrefix');
  return preview.kind === 'group' ? preview.lastSenderName : null;
}

/** What waits in a chat to be sent: written, or else said. */
export const draftLabel = ({
  draft,
  hasRecording,
}: ConversationPreview): string | null =>
  draft || (hasRecording ? typeLabel('voice') : null);

/** What a chat's row says of its last message, or of what waits in it. */
export function previewLabel(preview: ConversationPreview): string {
  const draft = draftLabel(preview);
  if (draft) return draft;
  const { lastMessageType: type, lastContent, isLastOwn } = preview;
  if (type === 'system') {
    const call = parseCallEntry(lastContent);
    return call ? callEntryLabel(call, isLastOwn) : '';
  }
  const body = bodyOf(preview);
  const writer = writerOf(preview);
  return (writer ? labelled(writer, body) : body).trim();
}

const runsAlong = (text: string) => isRtlText(text) === layoutDirection.isRtl();

/** Keeps the full stop of an English text at its end behind an Arabic name. */
export const labelled = (name: string, text: string): string =>
  text === '' || (runsAlong(name) && runsAlong(text))
    ? `${name}: ${text}`
    : `${name}: \u2068${text}\u2069`;

/** The name, where it or the text runs against the layout, and the text. */
export function partsOf(line: string): [name: string, text: string] {
  const [, name = '', text = line] =
    /^(.+?): \u2068(.*)\u2069$/s.exec(line) ?? [];
  return [name, text];
}
