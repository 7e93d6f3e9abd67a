import type {
  HistoryEntry,
  ImportedMediaKind,
} from '../../media/historyBundle';
import { asciiDigits } from '../../utils/digits';

export type ParsedChat = {
  /** In the order in which they first wrote. */
  authors: string[];
  messages: HistoryEntry[];
};

/** Direction marks, joiners and the like: they take no room. */
const UNSEEN = /[\u061c\u200b-\u200f\u202a-\u202e\u2066-\u2069\ufeff]/g;

/** To recognise a text by: phones write the same with other blanks and digits. */
export const normalize = (text: string): string =>
  asciiDigits(text.replace(UNSEEN, '').replace(/[\u00a0\u2009\u202f]/g, ' '));

const namesWhatsApp = (text: string) => /whatsapp|واتساب/i.test(text);

/** Whether a text file is named as the one that holds the chat. */
export const isNamedAsChat = (name: string): boolean =>
  namesWhatsApp(name) || /_chat\.txt$/i.test(name);

/** Whether a file holds an exported chat, by its name and what was shared with it. */
export function looksLikeWhatsAppExport(
  fileName: string,
  subject?: string | null,
): boolean {
  const name = normalize(fileName);
  return (
    /\.(txt|zip)$/i.test(name) &&
    (isNamedAsChat(name) || namesWhatsApp(subject ?? ''))
  );
}

const BEFORE_TITLE =
  /^(WhatsApp Chat with|WhatsApp Chat -|دردشة واتساب مع|محادثة واتساب مع)\s*(?=\S)/i;

/** Whom the chat was with, by the name of its file. */
export const chatTitleOf = (fileName: string): string =>
  normalize(fileName)
    .replace(/\.(txt|zip)$/i, '')
    .trim()
    .replace(BEFORE_TITLE, '')
    .trim() || 'WhatsApp chat';

const MEDIA_NAMES: [ImportedMediaKind, RegExp][] = [
  ['sticker', /^STK-|-STICKER-|\.WEBP$/],
  ['voice', /^(PTT|AUD)-|-AUDIO-|\.(OPUS|M4A|MP3|AAC|OGG|AMR|WAV)$/],
  ['gif', /-GIF-/],
  ['video', /^VID-|-VIDEO-|\.(MP4|3GP|MOV|MKV|WEBM)$/],
  ['photo', /^IMG-|-PHOTO-|\.(JPE?G|PNG|HEIC|GIF)$/],
];

export function mediaKindOf(fileName: string): ImportedMediaKind {
  const name = fileName.toUpperCase();
  return MEDIA_NAMES.find(([, names]) => names.test(name))?.[0] ?? 'document';
}
