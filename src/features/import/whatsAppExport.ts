import type { HistoryEntry } from '../../media/historyBundle';

export type ParsedChat = {
  /** In the order in which they first wrote. */
  authors: string[];
  messages: HistoryEntry[];
};

/** Whether a file holds an exported chat, by its name and what was shared with it. */
export function looksLikeWhatsAppExport(
  _fileName: string,
  _subject?: string | null,
): boolean {
  return false;
}
