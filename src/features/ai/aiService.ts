import type { AssistantMessage } from './assistantHistory';

/** Each asks for consent first, and fails with a text to show. */

export async function askAssistant(
  messages: readonly Pick<AssistantMessage, 'role' | 'text'>[],
): Promise<string> {
  return Promise.resolve(messages.join());
}

/** A line of a chat, and who said it. */
export async function summarizeChat(lines: readonly string[]): Promise<string> {
  return Promise.resolve(lines.join());
}

/** `language`: an English name; that of the phone if not given. */
export async function translateText(
  text: string,
  language?: string,
): Promise<string> {
  return Promise.resolve([text, language].join());
}

export async function suggestReplies(
  lines: readonly string[],
): Promise<string[]> {
  return Promise.resolve([...lines]);
}

/** Empty when nothing was said. */
export async function transcribeVoice(
  uri: string,
  mimeType: string,
): Promise<string> {
  return Promise.resolve([uri, mimeType].join());
}

/** The assistant's marks as those of a chat. */
export const markdownToChat = (text: string): string => text;
