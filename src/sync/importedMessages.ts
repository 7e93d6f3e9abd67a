import type { Attachment, Message } from '../database/records';
import type { HistoryBundle } from '../media/historyBundle';

/** Begins the ids of messages that came from another application. */
export const IMPORTED_MESSAGE_PREFIX = 'wa:';

export const isImportedMessageId = (id: string): boolean =>
  id.startsWith(IMPORTED_MESSAGE_PREFIX);

/**
 * Puts a history above the messages of the chat that its card stands in, and notes
 * that the card's file is done. Returns how many messages came: none when they are
 * here already, or when the card was deleted for everyone. `senderFor`: the user
 * whom an author stands for.
 */
export async function saveHistoryBundle(
  _card: Message,
  _attachment: Attachment,
  _bundle: HistoryBundle,
  _senderFor: (author: number) => string | null,
): Promise<number> {
  return 0;
}

/** The file brings nothing, now or later. */
export async function markHistoryAttachmentDone(
  _attachment: Attachment,
): Promise<void> {}

/** Histories that came to a chat, or began there, and weren't looked at yet. */
export async function listWaitingHistories(
  _conversationId: string,
): Promise<Attachment[]> {
  return [];
}
