import {
  atomic,
  classic,
  type Classes,
} from 'react-native-web/dist/exports/StyleSheet/compiler';
import { createSheet } from 'react-native-web/dist/exports/StyleSheet/dom';
import { preprocess } from 'react-native-web/dist/exports/StyleSheet/preprocess';

import type { Values } from './resolveStyle.web';

export const sheet = createSheet();

const compiled = new WeakMap<object, Classes | null>();

function insert([classes, ordered]: ReturnType<typeof atomic>): Classes {
  for (const [rules, order] of ordered)
    for (const rule of rules) sheet.insert(rule, order);
  return classes;
}

/** What all elements of a kind begin with: one class for the whole of it. */
export function addBaseStyle(style: Values, name: string): void {
  compiled.set(style, insert(classic(style, name)));
}

/** Costs nothing until a view has it: most belong to screens that nobody opens. */
export function addStyle(style: object): void {
  compiled.set(style, null);
}

/** The classes of a style that was made in advance. */
export function classesOf(style: Values): Classes | undefined {
  const known = compiled.get(style);
  if (known !== null) return known;
  const classes = insert(atomic(preprocess(style)));
  compiled.set(style, classes);
  return classes;
}
