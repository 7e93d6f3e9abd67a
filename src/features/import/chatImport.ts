import type { Attachment, Message } from '../../database/records';
import type { PickedDocument } from '../../media/pickDocument';
import type {
  SharedContent,
  SharedFile,
} from '../../platform/sharedContent.types';
import type { ExportedChat } from './readExport';

/** How to get a chat out of WhatsApp. `who`: the name of the chat. */
export const whatsAppExportSteps = (_who: string): string => '';

/** Null when the person backs out. */
export async function pickWhatsAppExportFile(): Promise<SharedFile | null> {
  return null;
}

/** The exported chat among what was shared. */
export const findWhatsAppExportFile = (
  _content: SharedContent,
): SharedFile | null => null;

/** The old chat as a file that can be sent into one of ours. */
export async function writeHistoryFile(
  _exported: ExportedChat,
  _me: number,
  _selfUserId: string,
): Promise<PickedDocument> {
  throw new Error('Not written');
}

/** Returns whether new messages came. Done once; what is missing comes another time. */
export async function importHistoryAttachment(
  _attachment: Attachment,
  _card: Message,
  _selfUserId: string,
): Promise<boolean> {
  return false;
}
