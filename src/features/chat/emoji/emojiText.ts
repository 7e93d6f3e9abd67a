// A flag of two letters, a keycap, or a picture with everything joined to it:
// skin tones, other pictures, our own sign, and the letters of flags like Wales.
const EMOJI =
  /\p{RI}{2}|[#*0-9]\ufe0f?\u20e3|\p{Extended_Pictographic}[\ufe0f\p{Emoji_Modifier}\u{e0100}\u{e0020}-\u{e007f}]*(?:\u200d\p{Extended_Pictographic}[\ufe0f\p{Emoji_Modifier}]*)*/gu;

const MOST_LARGE = 20;
const LONGEST_LARGE_TEXT = 160;

/** The emoji of a text that holds nothing else, and few enough to show large. */
export function emojiOnlyOf(text: string | null): string[] | null {
  const trimmed = text?.trim() ?? '';
  if (!trimmed || trimmed.length > LONGEST_LARGE_TEXT) return null;
  if (/\S/.test(trimmed.replace(EMOJI, ''))) return null;
  const emoji = trimmed.match(EMOJI) ?? [];
  return emoji.length <= MOST_LARGE ? emoji : null;
}

/** What a backspace leaves: a family goes as one, not person by person. */
export function withoutLastCharacter(text: string): string {
  const last = text.match(EMOJI)?.at(-1);
  return last && text.endsWith(last)
    ? text.slice(0, -last.length)
    : text.replace(/.$/su, '');
}
