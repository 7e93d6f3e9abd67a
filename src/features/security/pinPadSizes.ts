const KEY = { least: 48, most: 74 };
/** What the words take, without the picture above them. */
const WORDS = 150;

const between = (least: number, value: number, most: number): number =>
  Math.round(Math.min(most, Math.max(least, value)));

/** So that all keys are in sight in any window, with room for the words. */
export function pinPadSizes(width: number, height: number) {
  // A phone on its side, or a low window.
  const isWide = height < 480 && width > height;
  const room = height - 32 - (isWide ? 0 : WORDS);
  // Four rows with a sixth of a key between them, and as much again above.
  const mark = isWide ? 72 : between(0, room - 4 * 66, 72);
  const key = between(KEY.least, (room - (isWide ? 0 : mark)) / 5, KEY.most);
  return { isWide, mark, key, gap: Math.round(key / 6) };
}
