import type { LayoutChangeEvent, TextProps } from 'react-native';

/** Each character's box tells in which line it stands. */
function* linesIn(text: Text): Generator<string> {
  const range = document.createRange();
  let at = 0;
  for (const paragraph of text.data.split('\n')) {
    let line = '';
    let bottom = Infinity;
    for (const character of paragraph) {
      range.setStart(text, at);
      at += character.length;
      range.setEnd(text, at);
      const box = range.getBoundingClientRect();
      // A blank between two lines has no width, and belongs to the first.
      if (box.width > 0) {
        if ((box.top + box.bottom) / 2 > bottom) {
          yield line.trim();
          line = '';
        }
        bottom = box.bottom;
      }
      line += character;
    }
    yield line.trim();
    at += 1;
  }
}

export const tellsLines = (
  onLines: (lines: string[]) => void,
): Pick<TextProps, 'onLayout'> => ({
  onLayout({ nativeEvent }: LayoutChangeEvent) {
    // In browsers it names the element itself, which holds nothing but text.
    const { target } = nativeEvent as unknown as { target: Node };
    const text = target.firstChild;
    if (text instanceof Text) onLines([...linesIn(text)]);
  },
});
