import type { en } from './en';

export type Language = 'en' | 'ar';

export type Texts = typeof en;
export type Section = keyof Texts;

/** A table with the same sections and keys in another language. */
export type Translated<Table> = {
  [S in keyof Table]: { [K in keyof Table[S]]: string };
};

type Placeholder<Text> = Text extends `${string}{{${infer Name}}}${infer Rest}`
  ? Name | Placeholder<Rest>
  : never;

/** What has to be passed with a text: nothing, or a value for each placeholder. */
export type ValuesFor<Text> = [Placeholder<Text>] extends [never]
  ? []
  : [values: Record<Placeholder<Text>, string | number>];

/** Keys of the texts that take no values: for tables of rows, menus and labels. */
export type PlainKey<S extends Section> = {
  [K in keyof Texts[S]]: ValuesFor<Texts[S][K]> extends [] ? K : never;
}[keyof Texts[S]];

export type Translate = <S extends Section, K extends keyof Texts[S]>(
  section: S,
  key: K,
  ...values: ValuesFor<Texts[S][K]>
) => string;
