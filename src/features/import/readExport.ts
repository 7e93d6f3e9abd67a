import {
  countLists,
  encodeHistoryBundle,
  MOST_HISTORY_BYTES,
  MOST_LISTS,
} from '../../media/historyBundle';
import { digest } from '../../platform/digest';
import { files } from '../../platform/files';
import type { SharedFile } from '../../platform/sharedContent.types';
import { throwIfAborted } from '../../platform/throwIfAborted';
import { inSlices } from '../../utils/inSlices';
import { parseWhatsAppChat } from './parseWhatsAppChat';
import { chatTitleOf, type ParsedChat } from './whatsAppExport';
import { readChatTextFromZip } from './zipText';

export type ExportedChat = {
  title: string;
  chat: ParsedChat;
};

/** Why a file can't be moved: it holds no chat that can be read, or too long a one. */
export type ExportRefusal = 'unreadable' | 'tooLarge';

const PIECE_BYTES = 64 * 1024;

class TooLargeError extends Error {}

/** Ends where somebody has stopped waiting, or where no chat can be moved any more. */
async function* asText(
  pieces: AsyncIterable<Uint8Array>,
  signal: AbortSignal | undefined,
) {
  const decoder = new TextDecoder();
  let bytes = 0;
  for await (const piece of pieces) {
    throwIfAborted(signal);
    bytes += piece.length;
    if (bytes > MOST_HISTORY_BYTES) throw new TooLargeError('Too much text');
    yield decoder.decode(piece, { stream: true });
  }
  yield decoder.decode();
}

/** The moved chat is written anew: what it then measures counts, too. */
async function refuseTooLarge({ title, chat }: ExportedChat) {
  const encoder = new TextEncoder();
  const bundle = {
    ...chat,
    id: digest.randomUUID(),
    source: 'whatsapp' as const,
    title,
    me: -1,
    importedBy: digest.randomUUID(),
    importedAt: new Date().toISOString(),
  };
  let bytes = 0;
  let lists = 0;
  for await (const piece of inSlices(encodeHistoryBundle(bundle))) {
    bytes += encoder.encode(piece).length;
    lists += countLists(piece);
    if (bytes > MOST_HISTORY_BYTES || lists > MOST_LISTS)
      throw new TooLargeError('Too long a chat');
  }
}

async function readFrom(
  uri: string,
  fileName: string,
  signal: AbortSignal | undefined,
): Promise<ExportedChat | null> {
  let name = fileName;
  let pieces = files.readPieces(uri, PIECE_BYTES);
  if (/\.zip$/i.test(fileName)) {
    const size = (await files.infoAsync(uri))?.size ?? 0;
    const found = await readChatTextFromZip(uri, size, signal);
    if (!found) return null;
    if (found.name.toLowerCase() !== '_chat.txt') name = found.name;
    pieces = found.pieces;
  }
  const chat = await parseWhatsAppChat(asText(pieces, signal));
  if (!chat) return null;
  const exported = { title: chatTitleOf(name), chat };
  await refuseTooLarge(exported);
  return exported;
}

/**
 * Some cloud folders hand their files over only from the beginning to the end,
 * and report no size that could be relied on.
 */
async function canBeReadAnywhere(uri: string): Promise<boolean> {
  if (!uri.startsWith('content:')) return true;
  try {
    const size = (await files.infoAsync(uri))?.size ?? 0;
    for await (const piece of files.readPieces(uri, 1, size - 1))
      return piece.length === 1;
  } catch {
    // It is copied.
  }
  return false;
}

/** Never fails. */
export async function readWhatsAppExport(
  { uri, name }: SharedFile,
  signal?: AbortSignal,
): Promise<ExportedChat | ExportRefusal> {
  let copy: string | null = null;
  try {
    if (!(await canBeReadAnywhere(uri))) {
      copy = `${files.cacheFolder}export-${digest.randomUUID()}`;
      await files.copyAsync(uri, copy);
      throwIfAborted(signal);
    }
    return (await readFrom(copy ?? uri, name, signal)) ?? 'unreadable';
  } catch (error) {
    if (error instanceof TooLargeError) return 'tooLarge';
    if (!signal?.aborted)
      console.warn('[import] Could not read the WhatsApp export:', error);
    return 'unreadable';
  } finally {
    if (copy) await files.removeAsync(copy).catch(() => undefined);
  }
}
