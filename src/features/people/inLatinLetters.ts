/**
 * Rewrites runs of Arabic script letter by letter with this table and leaves other text as it is.
 */
const LETTERS: Record<string, string> = {
  ...{ ا: 'a', أ: 'a', إ: 'i', آ: 'a', ٱ: 'a', ى: 'a', ة: 'a', ع: 'a' },
  ...{ ب: 'b', ت: 't', ث: 'th', ج: 'j', ح: 'h', خ: 'kh', د: 'd', ذ: 'th' },
  ...{ ر: 'r', ز: 'z', س: 's', ش: 'sh', ص: 's', ض: 'd', ط: 't', ظ: 'z' },
  ...{ غ: 'gh', ف: 'f', ق: 'q', ك: 'k', ل: 'l', م: 'm', ن: 'n', ه: 'h' },
  ...{ و: 'o', ي: 'i', ؤ: 'o', ئ: 'i', ک: 'k', ی: 'i', پ: 'p', چ: 'ch' },
  ...{ ژ: 'zh', گ: 'g', ڤ: 'v' },
};

/**
 * The table knows و and ي only as vowels, so where they are consonants they become w and y first.
 * Characters without an entry vanish.
 */
const spelled = (word: string) =>
  word
    .replace(/^و|و(?=[اآةىي])/g, 'w')
    .replace(/^ي|ي(?=[اآةىو])/g, 'y')
    .replace(/[^a-z]/g, (letter) => LETTERS[letter] ?? '')
    .replace(/a{2,}/g, 'a');

/** Arabic words roughly as people spell them for a username: "nadya" for "نادية". */
export const inLatinLetters = (text: string): string =>
  text.replace(/[\u0620-\u065f\u066e-\u06d3]+/g, spelled);
