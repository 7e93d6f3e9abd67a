import { markAttachmentFileGone } from '../../database/dao/attachmentsDao';
import { getLocalConversation } from '../../database/dao/conversationsDao';
import {
  importIdOf,
  markHistoryAttachmentDone,
} from '../../database/dao/importedMessagesDao';
import type { Attachment, Message } from '../../database/records';
import { t } from '../../i18n';
import { ensureAttachmentCached, isDamaged } from '../../media/attachmentCache';
import { type FetchLimits, FileTooLargeError } from '../../media/fetchFile';
import {
  decodeHistoryBundle,
  encodeHistoryBundle,
  HISTORY_MIME_TYPE,
  type HistoryBundle,
  historyFileName,
  MOST_HISTORY_BYTES,
} from '../../media/historyBundle';
import type { PickedDocument } from '../../media/pickDocument';
import { digest } from '../../platform/digest';
import { documentPicker } from '../../platform/documentPicker';
import { files } from '../../platform/files';
import type {
  SharedContent,
  SharedFile,
} from '../../platform/sharedContent.types';
import { withAppLockHeld } from '../../services/appLockHold';
import { saveHistoryBundle } from '../../sync/importedMessages';
import { inSlices } from '../../utils/inSlices';
import { shared } from '../../utils/shared';
import type { ExportedChat } from './readExport';
import { looksLikeWhatsAppExport } from './whatsAppExport';

/** How to get a chat out of WhatsApp. `who`: the name of the chat. */
export const whatsAppExportSteps = (who: string): string =>
  [
    t('chat', 'waStep1', { who }),
    t('chat', 'waAndroid2'),
    t('chat', 'waAndroid3'),
    t('chat', 'waAndroid4'),
  ].join('\n');

/** Null when the person backs out. It may be of any size: only its text is read. */
export async function pickWhatsAppExportFile(): Promise<SharedFile | null> {
  const chosen = await withAppLockHeld(documentPicker.pickAsync);
  return (
    chosen && {
      uri: chosen.uri,
      name: chosen.name,
      mimeType: chosen.mimeType ?? 'application/octet-stream',
      size: chosen.byteSize ?? 0,
    }
  );
}

/** The exported chat among what was shared. */
export function findWhatsAppExportFile({
  files: given,
  subject,
}: SharedContent): SharedFile | null {
  const found = given.filter(({ name }) =>
    looksLikeWhatsAppExport(name, subject),
  );
  return found.find(({ name }) => /\.txt$/i.test(name)) ?? found[0] ?? null;
}

/** The old chat as a file that can be sent into one of ours. */
export async function writeHistoryFile(
  { title, chat }: ExportedChat,
  me: number,
  selfUserId: string,
): Promise<PickedDocument> {
  const id = digest.randomUUID();
  const name = historyFileName(id);
  const uri = files.cacheFolder + name;
  const pieces = encodeHistoryBundle({
    id,
    source: 'whatsapp',
    title,
    ...chat,
    me,
    importedBy: selfUserId,
    importedAt: new Date().toISOString(),
  });
  const encoder = new TextEncoder();
  let byteSize = 0;
  try {
    const writer = await files.openWriterAsync(uri);
    try {
      for await (const piece of inSlices(pieces)) {
        const bytes = encoder.encode(piece);
        byteSize += bytes.length;
        await writer.write(bytes);
      }
    } finally {
      await writer.close();
    }
  } catch (error) {
    await files.removeAsync(uri).catch(() => undefined);
    throw error;
  }
  return { uri, name, mimeType: HISTORY_MIME_TYPE, byteSize };
}

/**
 * Whom the authors stand for. In a group, and among the many of a direct chat,
 * only who moved it is known; the others keep their old names.
 */
async function senderResolver(
  conversationId: string,
  { authors, me, importedBy }: HistoryBundle,
  selfUserId: string,
): Promise<(author: number) => string | null> {
  const chat = await getLocalConversation(conversationId);
  const isBetweenTwo =
    chat?.kind === 'direct' && me >= 0 && authors.length <= 2;
  const peer = importedBy === selfUserId ? chat?.peerUserId : selfUserId;
  const other = isBetweenTwo ? (peer ?? null) : null;
  return (author) => (author === me ? importedBy : other);
}

/** Null while the file isn't to be had, or is more than may come. */
async function readHistory(
  attachment: Attachment,
  { mostBytes = MOST_HISTORY_BYTES, ...options }: ImportOptions,
): Promise<HistoryBundle | 'none' | null> {
  if (attachment.byteSize > MOST_HISTORY_BYTES) return 'none';
  try {
    const uri = await ensureAttachmentCached(attachment, {
      ...options,
      mostBytes,
    });
    // Nobody has chosen to fetch it: not again at each start, until it is put back.
    if (uri === null && isDamaged(attachment))
      await markAttachmentFileGone(attachment.id);
    const info = uri === null ? null : await files.infoAsync(uri);
    if (uri === null || !info) return null;
    if (info.size > MOST_HISTORY_BYTES) return 'none';
    return (
      (await decodeHistoryBundle(await files.readTextAsync(uri))) ?? 'none'
    );
  } catch (error) {
    if (!(error instanceof FileTooLargeError)) throw error;
    return mostBytes < MOST_HISTORY_BYTES ? null : 'none';
  }
}

const takingIn = shared<boolean>();

/** `force`: the person has tapped it. */
type ImportOptions = FetchLimits & { force?: boolean };

/**
 * Returns whether new messages came. Done once; what is missing comes another
 * time.
 */
export const importHistoryAttachment = (
  attachment: Attachment,
  card: Message,
  selfUserId: string,
  options: ImportOptions = {},
): Promise<boolean> =>
  takingIn(importIdOf(card), async () => {
    const bundle = await readHistory(attachment, options);
    if (!bundle) return false;
    // Nobody puts words into the mouth of somebody else.
    if (bundle === 'none' || bundle.importedBy !== card.senderId) {
      await markHistoryAttachmentDone(attachment);
      return false;
    }
    const senderFor = await senderResolver(
      card.conversationId,
      bundle,
      selfUserId,
    );
    return (await saveHistoryBundle(card, attachment, bundle, senderFor)) > 0;
  });
