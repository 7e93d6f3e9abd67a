const LONGEST = 255;

/** Control characters and marks that turn the direction of what follows. */
const UNSEEN =
  /[\u0000-\u001f\u007f-\u009f\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff]/g;

/**
 * The name as it may be shown and stored: an unseen mark makes a program look
 * like a picture. Null when nothing is left of it.
 */
export function sanitizeFileName(name: string): string | null {
  const clean = name.replace(UNSEEN, '').replace(/[/\\]/g, '_').trim();
  // Dots alone lead out of the folder that the file lies in.
  if (/^\.*$/.test(clean)) return null;
  const ending = /\.[A-Za-z0-9]{1,12}$/.exec(clean)?.[0] ?? '';
  return clean.length <= LONGEST
    ? clean
    : clean.slice(0, LONGEST - ending.length) + ending;
}
