/** Accents, and other signs that join the letter before them. */
const JOINING = '[\\p{M}\\p{Emoji_Modifier}\\u200c\\u200d]';
const PILE = new RegExp(`(${JOINING}{10})${JOINING}+`, 'gu');

/**
 * A text to draw: no language puts more than ten accents on a letter. Hundreds
 * reach into the lines around it, and thousands keep a browser busy for minutes.
 */
export const withFewAccents = (text: string): string =>
  text.replace(PILE, '$1');
