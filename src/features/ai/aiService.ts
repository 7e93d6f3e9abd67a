import { FunctionsHttpError } from '@supabase/supabase-js';

import type { AssistantMessage } from '../../database/dao/assistantDao';
import { getLanguage, t } from '../../i18n';
import { files } from '../../platform/files';
import { locale } from '../../platform/locale';
import { inReadersWords } from '../../services/serverWords';
import { supabase } from '../../services/supabase';
import { ensureAiConsent } from './aiConsent';
import { formWithFile } from './formWithFile';

/** Each asks for consent first, and fails with a text to show. */

const LANGUAGES: Record<string, string> = {
  ar: 'Arabic',
  en: 'English',
  fr: 'French',
  es: 'Spanish',
  de: 'German',
  tr: 'Turkish',
  fa: 'Persian',
  ur: 'Urdu',
  hi: 'Hindi',
  ru: 'Russian',
  pt: 'Portuguese',
  it: 'Italian',
};

/** The phone's, whatever the application speaks. By its English name. */
export const deviceLanguage = (): string =>
  LANGUAGES[locale.languages()[0] ?? ''] ?? 'English';

type Request = NonNullable<Parameters<typeof supabase.functions.invoke>[1]>;
type Answer = { reply?: unknown; replies?: unknown; text?: unknown };

/** What the server says to the person, where it was the server that refused. */
async function refusalIn(failure: unknown): Promise<string | null> {
  if (!(failure instanceof FunctionsHttpError)) return null;
  const answer = failure.context as Response;
  const body: unknown = await answer.json().catch(() => null);
  const { error } = (body ?? {}) as { error?: unknown };
  return typeof error === 'string' && error ? inReadersWords(error) : null;
}

async function ask(request: Request, failed: string): Promise<Answer> {
  const { data, error } = await supabase.functions.invoke<Answer | null>(
    'ai-assistant',
    request,
  );
  if (error)
    throw new Error((await refusalIn(error)) ?? failed, { cause: error });
  return data ?? {};
}

async function askInWords(body: Record<string, unknown>): Promise<Answer> {
  await ensureAiConsent();
  return ask({ body }, t('ai', 'unavailable'));
}

async function askForReply(body: Record<string, unknown>): Promise<string> {
  const { reply } = await askInWords(body);
  if (typeof reply === 'string' && reply.trim()) return reply;
  throw new Error(t('ai', 'unavailable'));
}

export const askAssistant = (
  messages: readonly Pick<AssistantMessage, 'role' | 'text'>[],
): Promise<string> => askForReply({ mode: 'chat', messages });

/** A line of a chat, and who said it. */
export const summarizeChat = (lines: readonly string[]): Promise<string> =>
  askForReply({ mode: 'summarize', lines, language: deviceLanguage() });

/** `language`: an English name; that of the phone if not given. */
export const translateText = (
  text: string,
  language = deviceLanguage(),
): Promise<string> => askForReply({ mode: 'translate', text, language });

export async function suggestReplies(
  lines: readonly string[],
): Promise<string[]> {
  const { replies } = await askInWords({ mode: 'replies', lines });
  return Array.isArray(replies)
    ? replies.filter((reply) => typeof reply === 'string')
    : [];
}

/** Empty when nothing was said. */
export async function transcribeVoice(
  uri: string,
  mimeType: string,
): Promise<string> {
  await ensureAiConsent();
  const file = { bytes: await files.readBytesAsync(uri), mimeType };
  const { text } = await ask(
    formWithFile({ ...file, name: 'voice.m4a' }, { language: getLanguage() }),
    t('ai', 'transcribeFailed'),
  );
  return typeof text === 'string' ? text : '';
}

/** The assistant's marks as those of a chat. */
export const markdownToChat = (text: string): string =>
  text
    .replace(/\*\*(.+?)\*\*/g, '*$1*')
    .replace(/__(.+?)__/g, '_$1_')
    // Many headings are bold already.
    .replace(/^#{1,6}[^\S\n]+(?:\*(.+)\*|(.*\S))[^\S\n]*$/gm, '*$1$2*')
    .replace(/^\s*[-*]\s+/gm, '• ');
