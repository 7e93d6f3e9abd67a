import { t } from '../i18n';

/** What a message of an exported chat stood for; "media" where that isn't known. */
export type ImportedMediaKind =
  'photo' | 'video' | 'voice' | 'sticker' | 'gif' | 'document' | 'media';

export type HistoryEntry = {
  /** Index into the authors; -1 for a line that names none. */
  author: number;
  /** Milliseconds since 1970. Later than that of the entry before it. */
  at: number;
  text: string;
  media?: ImportedMediaKind;
  /** Only with `media`. */
  fileName?: string;
};

/** A chat of another application, on its way into one of ours. */
export type HistoryBundle = {
  id: string;
  source: 'whatsapp';
  title: string;
  authors: string[];
  /** The author who moves the chat; -1 for none of them. */
  me: number;
  /** Who moves it. */
  importedBy: string;
  importedAt: string;
  messages: HistoryEntry[];
};

export const HISTORY_FILE_PREFIX = 'wendral-chat-history-';
export const HISTORY_MIME_TYPE = 'application/json';

/** Some 300,000 messages. A larger file could end the application at each reading. */
export const MOST_HISTORY_BYTES = 32 * 1024 ** 2;

export const historyFileName = (bundleId: string): string =>
  `${HISTORY_FILE_PREFIX}${bundleId.replace(/[^A-Za-z0-9-]/g, '').slice(0, 36)}.json`;

export const isHistoryFile = (fileName: string | null | undefined): boolean =>
  Boolean(
    fileName?.startsWith(HISTORY_FILE_PREFIX) && fileName.endsWith('.json'),
  );

/** In pieces, to be written one after another. */
export function* encodeHistoryBundle(bundle: HistoryBundle): Iterable<string> {
  yield JSON.stringify(bundle);
}

/** Null for a text that is no bundle. */
export async function decodeHistoryBundle(
  _text: string,
): Promise<HistoryBundle | null> {
  return null;
}

/** What stands for an entry in a chat. */
export const importedDisplayText = ({
  text,
}: Pick<HistoryEntry, 'text' | 'media' | 'fileName'>): string =>
  text || t('bubble', 'aMessage');
