import { parseTopicTag } from '../sync/topics';
import { parseRichText } from './richText';
import { parseStatusReply } from './statusReply';

/**
 * What a person wrote, as it reads outside its bubble: without the signs that make
 * words bold, nor the topic or status before them. Empty without words of their own.
 */
export function plainWords(content: string | null | undefined): string {
  const words =
    parseStatusReply(content)?.body ??
    parseTopicTag(content)?.body ??
    content ??
    '';
  // Most have none of these signs, and a search reads thousands.
  if (!/[*_~`]/.test(words)) return words.trim();
  return parseRichText(words)
    .map(({ text }) => text)
    .join('')
    .trim();
}
