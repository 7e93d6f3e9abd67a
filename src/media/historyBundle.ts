import { t } from '../i18n';
import { chunksOf } from '../utils/chunksOf';
import { cutWhole } from '../utils/cutWhole';
import { inSlices } from '../utils/inSlices';

const MEDIA_KINDS = [
  'photo',
  'video',
  'voice',
  'sticker',
  'gif',
  'document',
  'media',
] as const;

/** What a message of an exported chat stood for; "media" where that isn't known. */
export type ImportedMediaKind = (typeof MEDIA_KINDS)[number];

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

/**
 * Each message is a list. The longest chats have a third as many; a file made of
 * nothing else fills thirty times its size in memory, and more on disk.
 */
export const MOST_LISTS = 1_000_000;

const FILE_TYPE = 'wendral-chat-history';
const VERSION = 1;
const ENTRIES_AT_ONCE = 2_000;

const LONGEST_ID = 64;
const LONGEST_NAME = 200;
const LONGEST_TEXT = 65_536;
const LONGEST_FILE_NAME = 255;
/** Dates end somewhat later: there is room to move an entry. */
const LAST_TIME_MS = 8e15;
/** Phones end at a text with half of a character, and some cut one at a zero. */
const NO_CHARACTERS = /[\0\ud800-\udfff]/gu;

export const historyFileName = (bundleId: string): string =>
  `${HISTORY_FILE_PREFIX}${bundleId.replace(/[^A-Za-z0-9-]/g, '').slice(0, 36)}.json`;

export const isHistoryFile = (fileName: string | null | undefined): boolean =>
  Boolean(
    fileName?.startsWith(HISTORY_FILE_PREFIX) && fileName.endsWith('.json'),
  );

function toArray({ author, at, text, media, fileName }: HistoryEntry) {
  if (media === undefined) return [author, at, text];
  return fileName === undefined
    ? [author, at, text, media]
    : [author, at, text, media, fileName];
}

/** In pieces, to be written one after another. */
export function* encodeHistoryBundle({
  messages,
  ...bundle
}: HistoryBundle): Iterable<string> {
  const { id, source, title, authors, me, importedBy, importedAt } = bundle;
  const head = { type: FILE_TYPE, v: VERSION, id, source, title, authors, me };
  const start = JSON.stringify({ ...head, importedBy, importedAt });
  yield `${start.slice(0, -1)},"messages":[`;
  for (let from = 0; from < messages.length; from += ENTRIES_AT_ONCE) {
    const some = messages.slice(from, from + ENTRIES_AT_ONCE).map(toArray);
    yield (from === 0 ? '' : ',') + JSON.stringify(some).slice(1, -1);
  }
  yield ']}';
}

/** What isn't a text is no word of anybody's. */
const toText = (value: unknown, longest: number): string =>
  typeof value === 'object'
    ? ''
    : cutWhole(String(value ?? '').replace(NO_CHARACTERS, '\ufffd'), longest);

const toNumber = (value: unknown): number =>
  typeof value === 'number' || (typeof value === 'string' && value.trim())
    ? Number(value)
    : NaN;

const isIndex = (value: number, length: number) =>
  Number.isInteger(value) && value >= 0 && value < length;

function readEntry(entry: unknown, authors: number): HistoryEntry | null {
  if (!Array.isArray(entry) || entry.length < 3) return null;
  const [first, second, text, kind, fileName] = entry as unknown[];
  const author = toNumber(first);
  const at = toNumber(second);
  if (author !== -1 && !isIndex(author, authors)) return null;
  if (!(Math.abs(at) <= LAST_TIME_MS)) return null;
  const read = { author, at, text: toText(text, LONGEST_TEXT) };
  const media = MEDIA_KINDS.find((known) => known === kind);
  if (!media) return read;
  return typeof fileName === 'string'
    ? { ...read, media, fileName: toText(fileName, LONGEST_FILE_NAME) }
    : { ...read, media };
}

/** Signs within words count, too. Stops where there are too many. */
export function countLists(text: string): number {
  let count = 0;
  for (const sign of ['[', '{'])
    for (
      let at = text.indexOf(sign);
      at >= 0 && count <= MOST_LISTS;
      at = text.indexOf(sign, at + 1)
    )
      count += 1;
  return count;
}

function parse(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    return value as Record<string, unknown> | null;
  } catch {
    return null;
  }
}

/** Null for a text that is no bundle. */
export async function decodeHistoryBundle(
  text: string,
): Promise<HistoryBundle | null> {
  if (countLists(text) > MOST_LISTS) return null;
  const file = parse(text);
  if (file?.type !== FILE_TYPE || file.v !== VERSION) return null;
  const { id, title, authors, messages } = file;
  if (typeof id !== 'string') return null;
  if (!Array.isArray(authors) || !Array.isArray(messages)) return null;
  const entries: HistoryEntry[] = [];
  for await (const some of inSlices(chunksOf(messages, ENTRIES_AT_ONCE)))
    for (const entry of some) {
      const read = readEntry(entry, authors.length);
      if (read) entries.push(read);
    }
  const me = toNumber(file.me);
  return {
    id: id.slice(0, LONGEST_ID),
    source: 'whatsapp',
    title: toText(title ?? 'WhatsApp chat', LONGEST_NAME),
    authors: authors.map((name) => toText(name, LONGEST_NAME)),
    me: isIndex(me, authors.length) ? me : -1,
    importedBy: toText(file.importedBy, LONGEST_ID),
    importedAt: toText(file.importedAt, LONGEST_ID),
    messages: entries,
  };
}

function mediaLabel(media: ImportedMediaKind, fileName?: string): string {
  switch (media) {
    case 'photo':
      return `📷 ${t('preview', 'photo')}`;
    case 'video':
      return `🎥 ${t('preview', 'video')}`;
    case 'voice':
      return `🎤 ${t('preview', 'voiceMessage')}`;
    case 'sticker':
      return t('preview', 'sticker');
    case 'gif':
      return t('preview', 'gif');
    case 'document':
      return `📄 ${fileName || t('preview', 'document')}`;
    case 'media':
      return `📎 ${t('people', 'media')}`;
  }
}

/** What stands for an entry in a chat. */
export function importedDisplayText({
  text,
  media,
  fileName,
}: Pick<HistoryEntry, 'text' | 'media' | 'fileName'>): string {
  if (!media) return text;
  const label = mediaLabel(media, fileName);
  return text ? `${label}\n${text}` : label;
}
