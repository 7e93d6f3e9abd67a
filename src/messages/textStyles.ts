import { StyleSheet, type StyleProp, type TextStyle } from 'react-native';

import { layoutDirection } from '../platform/layoutDirection';
import { typography } from '../theme/tokens';
import type { Mark } from './richText';
import type { TextPart } from './textDirection';

const LINE_HEIGHT = 22;
/** Longer lines are hard to read: a tablet has room for them. */
export const WIDEST = 560;

/** `scale`: of the texts in chats, as the person chose it. */
export const lineHeightOf = (scale: number): number =>
  Math.round(LINE_HEIGHT * scale);

const makePartStyle = (isRtl: boolean, scale: number): TextStyle => ({
  maxWidth: WIDEST,
  fontSize: Math.round(typography.sizeMd * scale),
  lineHeight: lineHeightOf(scale),
  textAlign: layoutDirection.textAlignFor(isRtl ? 'rtl' : 'ltr'),
  // For browsers, which take a flag or Arabic digits for English.
  writingDirection: isRtl ? 'rtl' : 'ltr',
});

/** All texts share a few: most are of one size and language. */
const partStyles = new Map<string, TextStyle>();

/** A part of a text begins on the side of its own language. */
export function partStyle(
  { isRtl }: Pick<TextPart, 'isRtl'>,
  scale: number,
): TextStyle {
  const key = `${isRtl} ${scale}`;
  const known = partStyles.get(key);
  if (known) return known;
  const { made } = StyleSheet.create({ made: makePartStyle(isRtl, scale) });
  partStyles.set(key, made);
  return made;
}

export const markStyle = (mark: Mark, scale: number): StyleProp<TextStyle> => [
  styles[mark],
  mark === 'code' && { fontSize: Math.round(typography.sizeSm * scale) },
];

const styles = StyleSheet.create({
  bold: { fontWeight: '700' },
  italic: { fontStyle: 'italic' },
  strike: { textDecorationLine: 'line-through' },
  code: { fontFamily: 'monospace' },
});
