/** Without the word after it, none of these is anybody: "Abd", "Umm", "My". */
const OPENING =
  'أبو|ابو|أبا|أبي|أم|ام|ابن|بن|عبد|آل|د\\.?|' +
  'abou|abu|umm?|oum|ibn|bin|abd(?:[aeu]l)?|al|el|dr\\.?|mrs?\\.?|ms\\.?|my';
const CALLED = new RegExp(`^(?:(?:${OPENING})\\s+)*\\S+`, 'i');

/** What somebody is called where there is little room. */
export const firstWord = (name: string): string =>
  CALLED.exec(name.trim())?.[0] ?? '';
