import type { Message } from '../../../database/records';
import { messageSummary } from '../../../messages/messageSummary';
import { withPhoneNumbersInOrder } from '../../../messages/textDirection';
import { withFewAccents } from '../../../utils/fewAccents';
import {
  ARABIC_SIGNS,
  ARABIC_TWINS,
  plainArabic,
} from '../../../utils/searchKey';
import { readableText } from '../text/quoteOf';
import { LONGEST_PREVIEW } from '../text/shownText';

const CONTEXT = 30;

type FoundWords = { before: string; match: string; after: string };

/** All that `searchKey` takes for this sign. */
function signsLike(sign: string): string {
  if (/\s/.test(sign)) return '\\s';
  if (/\d/.test(sign))
    return `[${sign}${String.fromCharCode(0x660 + Number(sign), 0x6f0 + Number(sign))}]`;
  const twins = ARABIC_TWINS.find((letters) => letters.includes(sign));
  return twins ? `[${twins}]` : sign.replace(/[$()*+.?[\\\]^{|}]/, '\\$&');
}

/**
 * Case-insensitive, at places of the text itself: some letters change length.
 * Phone numbers in it have invisible marks around them and other spaces.
 */
const finderOf = (query: string) =>
  new RegExp(
    [...plainArabic(query)]
      .map(signsLike)
      .join(`[\\u2066\\u2069${ARABIC_SIGNS}]*`) + `[${ARABIC_SIGNS}]*`,
    'iu',
  );

/** The words around what was searched for, in one line. */
export function foundWords(summary: string, query: string): FoundWords {
  const text = withPhoneNumbersInOrder(summary.replace(/\s+/g, ' '));
  const found = finderOf(query.trim()).exec(text);
  if (!found) return { before: text, match: '', after: '' };
  const [match] = found;
  const end = found.index + match.length;
  const from = Math.max(0, found.index - CONTEXT);
  // Half an emoji would show as a broken sign.
  const before = text.slice(from, found.index).replace(/^[\udc00-\udfff]/, '');
  return {
    before: from > 0 ? `…${before}` : before,
    match,
    after: text.slice(end, end + LONGEST_PREVIEW),
  };
}

/** As a message reads outside its bubble; as typed where only that was found. */
export function foundIn(message: Message, query: string): FoundWords {
  const wordsOf = (text: string) => foundWords(withFewAccents(text), query);
  const read = wordsOf(messageSummary(message));
  const typed = read.match ? null : wordsOf(readableText(message) ?? '');
  return typed?.match ? typed : read;
}
