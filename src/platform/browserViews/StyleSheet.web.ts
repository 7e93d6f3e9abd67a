import { validate } from 'react-native-web/dist/exports/StyleSheet/validate';

import { resolveStyle, type Values } from './resolveStyle.web';
import { addBaseStyle, addStyle, sheet } from './staticStyles.web';

function create<Styles extends Record<string, Values | null>>(
  styles: Styles,
): Styles {
  for (const key in styles) {
    const style = styles[key];
    if (!style || style.$$css === true) continue;
    const [name = key, ...rest] = key.split('$raw');
    if (rest.length > 0) addBaseStyle(style, name);
    else {
      if (process.env.NODE_ENV !== 'production') {
        validate(style);
        Object.freeze(style);
      }
      addStyle(style);
    }
  }
  return styles;
}

const absoluteFillObject = {
  position: 'absolute',
  left: 0,
  right: 0,
  top: 0,
  bottom: 0,
};

const flatten = (...styles: unknown[]): Values =>
  Object.assign(
    {},
    ...(styles.flat(Infinity) as object[]).filter(
      (style) => typeof style === 'object',
    ),
  );

type Options = { writingDirection?: string };

/** The browser's `StyleSheet`, which also says what an element's styles come to. */
const StyleSheet = (styles: unknown, { writingDirection }: Options = {}) =>
  resolveStyle(styles, writingDirection === 'rtl');

export default Object.assign(StyleSheet, {
  absoluteFill: create({ x: { ...absoluteFillObject } }).x,
  absoluteFillObject,
  create,
  compose: (first: unknown, second: unknown) => [first, second],
  flatten,
  getSheet: () => ({ id: sheet.id, textContent: sheet.getTextContent() }),
  // A browser may round less than a pixel down to nothing.
  hairlineWidth: 1,
});
