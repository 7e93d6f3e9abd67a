import type { LayoutChangeEvent, TextProps } from 'react-native';

import type { OnLines } from './textLines';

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

/** Of the longest line, in the text's own unit whatever enlarges it. */
function widthOf(text: Text, box: HTMLElement): number {
  const range = document.createRange();
  range.selectNodeContents(text);
  const enlarged = box.getBoundingClientRect().width / box.offsetWidth;
  return range.getBoundingClientRect().width / enlarged;
}

export const tellsLines = (onLines: OnLines): Pick<TextProps, 'onLayout'> => ({
  onLayout({ nativeEvent }: LayoutChangeEvent) {
    // In browsers it names the element itself, which holds nothing but text.
    const { target } = nativeEvent as unknown as { target: HTMLElement };
    const text = target.firstChild;
    if (text instanceof Text)
      onLines([...linesIn(text)], widthOf(text, target));
  },
});
