import type { Attachment } from '../../../database/records';
import { isHistoryFile } from '../../../media/historyBundle';

/** The file brings old messages, as far as is known: any may have such a name. */
export const isMovedChat = (
  attachment: Attachment | undefined,
): attachment is Attachment =>
  attachment !== undefined &&
  attachment.broughtHistory !== false &&
  isHistoryFile(attachment.fileName);
