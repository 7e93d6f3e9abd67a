import { splitLinks } from '../../../messages/links';

/** Written with signs in between or in place of letters it is still the name. */
const I = '[iI1!\\u0131]';
const A = '[aA4@]';
const E = '[eE3]';
const GAP = "[._\\-*'\\u2019`\\u00b7\\u2022~]?";
const VOWELS = `(?:${A}${GAP}${E}|${E}${GAP}${A}|${A}${GAP}${I}|${A}|${E})`;
const LETTER = '[A-Za-z0-9\\u00c0-\\u024f\\u0600-\\u06ff]';
const LATIN = new RegExp(
  `(?<!${LETTER})${[I, '[sS5$]', '[rR]', VOWELS, '[lL]'].join(GAP)}(?!${LETTER})`,
  'g',
);
/** One joined word may stand in front, like "and" or "in"; it stays. */
const ARABIC =
  /(?<![\u0600-\u06ff])([وبلفك]?)[اإأآ]?سرا[ئي]?[يى]ل(?![\u0600-\u06ff])/g;

/** No name in one is longer; a long word would be read again from every letter. */
const ADDRESS = /[^\s@<>"']{1,64}@[^\s@<>"']+\.[A-Za-z]{2,}/g;
const MENTION = /(?<![A-Za-z0-9_])@[A-Za-z0-9._]+/g;

type IsraelMention = { start: number; end: number; arabic: boolean };

function replacementFor(written: string, arabic: boolean): string {
  if (arabic) return 'فلسطين';
  const letters = written.replace(/[^A-Za-z]/g, '');
  const isUpperCase = letters.length > 1 && letters === letters.toUpperCase();
  return isUpperCase ? 'PALESTINE' : 'Palestine';
}

/** Links, mail addresses and people's names say where to go, not what is meant. */
function addressesIn(text: string): { start: number; end: number }[] {
  let at = 0;
  const links = splitLinks(text).flatMap((piece) => {
    const start = at;
    at += piece.text.length;
    return piece.url === undefined ? [] : [{ start, end: at }];
  });
  const others = [ADDRESS, MENTION].flatMap((pattern) =>
    [...text.matchAll(pattern)].map((match) => ({
      start: match.index,
      end: match.index + match[0].length,
    })),
  );
  return [...links, ...others];
}

function findIsraelMentions(text: string): IsraelMention[] {
  const found = [
    ...[...text.matchAll(LATIN)].map((match) => ({
      start: match.index,
      end: match.index + match[0].length,
      arabic: false,
    })),
    ...[...text.matchAll(ARABIC)].map((match) => ({
      start: match.index + (match[1]?.length ?? 0),
      end: match.index + match[0].length,
      arabic: true,
    })),
  ];
  if (found.length === 0) return found;
  const addresses = addressesIn(text);
  return found
    .filter(
      ({ start, end }) =>
        !addresses.some((part) => start < part.end && end > part.start),
    )
    .sort((a, b) => a.start - b.start);
}

/** The last word may still grow into a longer one, or into an address. */
const mayGoOn = (rest: string): boolean => /^(?:[@._+-]\S*)?$/.test(rest);

const finishedMentions = (text: string): IsraelMention[] =>
  findIsraelMentions(text).filter(({ end }) => !mayGoOn(text.slice(end)));

function replaceMatches(text: string, mentions: IsraelMention[]): string {
  let result = '';
  let from = 0;
  for (const { start, end, arabic } of mentions) {
    result += text.slice(from, start);
    result += replacementFor(text.slice(start, end), arabic);
    from = end;
  }
  return result + text.slice(from);
}

export const replaceWithPalestine = (text: string): string =>
  replaceMatches(text, findIsraelMentions(text));

/** For a text that is being typed. */
export const replaceFinishedWithPalestine = (text: string): string =>
  replaceMatches(text, finishedMentions(text));
