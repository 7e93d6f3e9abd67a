import { inline } from 'react-native-web/dist/exports/StyleSheet/compiler';
import normalizeValue from 'react-native-web/dist/exports/StyleSheet/compiler/normalizeValueWithProperty';
import { preprocess } from 'react-native-web/dist/exports/StyleSheet/preprocess';

import { classesOf } from './staticStyles.web';

export type Values = Record<string, unknown>;

/**
 * What the styles of an element come to, as far as they have been looked at. The last
 * one is looked at first, since it wins. Elements of a kind take the same way from step
 * to step, so each is worked out once.
 */
type Step = {
  isRtl: boolean;
  className: string;
  /** Set by a later style: earlier ones no longer count. */
  taken: ReadonlySet<string>;
  afterClasses: WeakMap<object, Step>;
  /** By the names that the values have. */
  afterValues: Map<string, { step: Step; kept: string[] }>;
};

const stepWith = (
  isRtl: boolean,
  className: string,
  taken: ReadonlySet<string>,
): Step => ({
  isRtl,
  className,
  taken,
  afterClasses: new WeakMap(),
  afterValues: new Map(),
});

const nothing = new Set<string>();
const leftToRight = stepWith(false, '', nothing);
const rightToLeft = stepWith(true, '', nothing);

function addClasses(step: Step, style: Values): Step {
  const taken = new Set(step.taken);
  const added: string[] = [];
  for (const name in style) {
    if (name.startsWith('$$css') || taken.has(name)) continue;
    taken.add(name);
    const value = style[name];
    const chosen = Array.isArray(value) ? value[step.isRtl ? 1 : 0] : value;
    if (typeof chosen === 'string') added.push(chosen);
  }
  if (step.className) added.push(step.className);
  return stepWith(step.isRtl, added.join(' '), taken);
}

function addNames(step: Step, names: string[]) {
  const kept = names.filter((name) => !step.taken.has(name));
  const taken = new Set([...step.taken, ...kept]);
  return { step: stepWith(step.isRtl, step.className, taken), kept };
}

/** They stand in an element as they are, apart from units and the form of colours. */
const plain = new Set(
  (
    'alignItems alignSelf backgroundColor bottom color display flexDirection ' +
    'flexGrow flexShrink fontSize fontWeight height justifyContent left ' +
    'letterSpacing lineHeight maxHeight maxWidth minHeight minWidth opacity ' +
    'position right top width zIndex'
  ).split(' '),
);

function arePlain(values: Values): boolean {
  for (const name in values) if (!plain.has(name)) return false;
  return true;
}

/** The values of an element that aren't in a class. */
type Own = { values: Values | null; isPlain: boolean };

function followValues(step: Step, style: Values, own: Own): Step {
  const isPlain = arePlain(style);
  const values = isPlain ? style : preprocess(style);
  let names = '';
  for (const name in values)
    if (values[name] !== undefined) names += name + ' ';
  if (!names) return step;
  let next = step.afterValues.get(names);
  if (!next) {
    next = addNames(step, names.trimEnd().split(' '));
    step.afterValues.set(names, next);
  }
  const kept: Values = {};
  let isEmpty = true;
  for (const name of next.kept) {
    if (values[name] === null) continue;
    kept[name] = values[name];
    isEmpty = false;
  }
  if (isEmpty) return next.step;
  own.isPlain &&= isPlain;
  own.values = own.values ? Object.assign(kept, own.values) : kept;
  return next.step;
}

function follow(step: Step, style: unknown, own: Own): Step {
  if (!style) return step;
  if (Array.isArray(style)) {
    let last = step;
    for (let index = style.length - 1; index >= 0; index -= 1)
      last = follow(last, style[index], own);
    return last;
  }
  const values = style as Values;
  const known = step.afterClasses.get(values);
  if (known) return known;
  const classes = classesOf(values) ?? (values.$$css ? values : undefined);
  if (!classes) return followValues(step, values, own);
  const next = addClasses(step, classes);
  step.afterClasses.set(values, next);
  return next;
}

function plainCss(values: Values): Values {
  const css: Values = {};
  for (const name in values) css[name] = normalizeValue(values[name], name);
  return css;
}

/** The class names and the element's own style. */
export function resolveStyle(
  style: unknown,
  isRtl: boolean,
): [className: string, own: Values | null] {
  const own: Own = { values: null, isPlain: true };
  const { className } = follow(isRtl ? rightToLeft : leftToRight, style, own);
  if (!own.values) return [className, null];
  return [
    className,
    own.isPlain ? plainCss(own.values) : inline(own.values, isRtl),
  ];
}
