import {
  countStored,
  finishImport,
  type ImportedRow,
  IMPORTED_MESSAGE_PREFIX,
  removeLeftImports,
  type StoredImport,
  storeImportedRows,
} from '../database/dao/importedMessagesDao';
import type { Attachment, Message } from '../database/records';
import { t } from '../i18n';
import {
  type HistoryBundle,
  type HistoryEntry,
  importedDisplayText,
  type ImportedMediaKind,
} from '../media/historyBundle';
import { serverNow } from '../services/serverClock';
import { signedInUserId } from '../services/signedInUser';
import { chunksOf } from '../utils/chunksOf';
import { coalesced } from '../utils/coalesced';
import { isWaiting } from './messageOrder';
import { PLAIN_MESSAGE } from './plainMessage';

/** Whoever writes or reads a message meanwhile waits no longer than for these. */
const ROWS_AT_ONCE = 2_000;
/** Nobody waits for what is removed: most of the time is left to others. */
const REMOVED_AT_ONCE = 1_000;
const REST_MS = 100;

export const isImportedMessageId = (id: string): boolean =>
  id.startsWith(IMPORTED_MESSAGE_PREFIX);

/**
 * When each entry is shown to have been sent: before the card, however wrong a
 * clock was, and each at a time of its own, so that a page can end anywhere.
 */
function timesBefore(end: number, entries: HistoryEntry[]): number[] {
  const times = entries.map(({ at }) => Math.min(at, end));
  const order = times.map((_, place) => place);
  order.sort((a, b) => (times[a] ?? 0) - (times[b] ?? 0));
  let next = end;
  for (const place of order.reverse()) {
    next = Math.min(times[place] ?? 0, next - 1);
    times[place] = next;
  }
  return times;
}

/**
 * Null while nobody can tell: a card has the server's time only when it was sent,
 * and what is dated later than that belongs before it.
 */
function timeOf(card: Message, { messages }: HistoryBundle): number | null {
  if (!isWaiting(card)) return Date.parse(card.createdAt);
  const now = serverNow().getTime();
  return messages.every(({ at }) => at < now) ? now : null;
}

/**
 * Puts a history above the messages of the chat that its card stands in, and notes
 * that the card's file is done. Returns how many messages came: none when they are
 * here already, or when the card was deleted for everyone. `senderFor`: the user
 * whom an author stands for.
 */
export async function saveHistoryBundle(
  card: Message,
  attachment: Pick<Attachment, 'id'>,
  bundle: HistoryBundle,
  senderFor: (author: number) => string | null,
): Promise<number> {
  const end = timeOf(card, bundle);
  if (end === null) return 0;
  const { authors, messages } = bundle;
  const times = timesBefore(end, messages);
  const senders = authors.map((_, author) => senderFor(author));
  const toRow = (entry: HistoryEntry, place: number): ImportedRow => ({
    author: authors[entry.author] ?? null,
    senderId: senders[entry.author] ?? null,
    sentAt: new Date(times[place] ?? 0).toISOString(),
    body: entry.text,
    mediaKind: entry.media ?? null,
    fileName: entry.fileName ?? null,
  });
  // The application may have ended in the middle.
  let seq = await countStored(card);
  for (const some of chunksOf(messages.slice(seq), ROWS_AT_ONCE)) {
    const first = seq;
    const rows = some.map((entry, place) => toRow(entry, first + place));
    // The rest comes after these, or the next visit would take it for the whole.
    if (!(await storeImportedRows(card, rows, first))) return 0;
    seq += some.length;
  }
  return (await finishImport(card, attachment.id)) ? messages.length : 0;
}

/** What deleted histories have left, also before the application ended. */
export const removeLeftHistories = coalesced(async () => {
  while (await removeLeftImports(REMOVED_AT_ONCE))
    await new Promise((resolve) => setTimeout(resolve, REST_MS));
});

const nameOf = ({ broughtBy, broughtByName }: StoredImport): string =>
  broughtBy === signedInUserId()
    ? t('chat', 'you')
    : broughtByName || t('chat', 'wendralUser');

export const importedToMessage = (
  conversationId: string,
  row: StoredImport,
): Message => {
  const { id, author, senderId, sentAt, body, mediaKind, fileName } = row;
  return {
    ...PLAIN_MESSAGE,
    id,
    clientMessageId: id,
    conversationId,
    senderId: senderId ?? `${IMPORTED_MESSAGE_PREFIX}author:${author ?? ''}`,
    messageType: 'text',
    content: importedDisplayText({
      text: body,
      media: (mediaKind as ImportedMediaKind | null) ?? undefined,
      fileName: fileName ?? undefined,
    }),
    createdAt: sentAt,
    syncStatus: 'sent',
    imported: {
      source: 'whatsapp',
      author: author ?? '',
      ...(row.broughtBy !== null && { broughtBy: nameOf(row) }),
    },
  };
};
