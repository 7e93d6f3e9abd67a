import { withFewAccents } from './fewAccents';

/** Gives the value as it is to be used, or undefined when it isn't one. */
type Field<T> = (value: unknown) => T | undefined;

export const text: Field<string> = (value) =>
  typeof value === 'string' ? value : undefined;

const ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

/** Where others may have made it up: the server refuses a whole list for one bad id. */
export const id: Field<string> = (value) =>
  typeof value === 'string' && ID.test(value) ? value : undefined;

/** What people call themselves and their groups. */
export const name: Field<string> = (value) =>
  typeof value === 'string' ? withFewAccents(value) : undefined;

export const flag: Field<boolean> = (value) =>
  typeof value === 'boolean' ? value : undefined;

export const number: Field<number> = (value) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export const numbers: Field<number[]> = (value) =>
  Array.isArray(value) && value.every(Number.isFinite)
    ? (value as number[])
    : undefined;

export const oneOf =
  <T extends string>(...choices: T[]): Field<T> =>
  (value) =>
    choices.find((choice) => choice === value);

export const nullable =
  <T>(field: Field<T>): Field<T | null> =>
  (value) =>
    value === null || value === undefined ? null : field(value);

export const numberOr =
  (missing: number): Field<number> =>
  (value) =>
    value === null || value === undefined ? missing : number(value);

type Fields = Record<string, Field<unknown>>;
type RowOf<F extends Fields> = {
  [Name in keyof F]: Exclude<ReturnType<F[Name]>, undefined>;
};

/**
 * Checks rows where they enter the application. What isn't in the shape stays
 * outside.
 */
export function rowShape<F extends Fields>(name: string, fields: F) {
  const entries = Object.entries(fields);

  function read(value: unknown): RowOf<F> | null {
    if (typeof value !== 'object' || value === null) return null;
    const row: Record<string, unknown> = {};
    for (const [column, field] of entries) {
      const result = field((value as Record<string, unknown>)[column]);
      if (result === undefined) {
        console.warn(`[rows] Left out a ${name} with an unusable ${column}`);
        return null;
      }
      row[column] = result;
    }
    // Each field of the shape has just been read by its own reader.
    return row as RowOf<F>;
  }

  return {
    read,
    /** The usable ones; one bad row doesn't cost the others. */
    readAll: (values: unknown): RowOf<F>[] =>
      Array.isArray(values)
        ? values.map(read).filter((row) => row !== null)
        : [],
  };
}

/** The row type of a shape. */
export type Row<Shape extends { read: (value: unknown) => unknown }> =
  NonNullable<ReturnType<Shape['read']>>;

/** Rows within a row; the usable ones. */
export const listOf =
  <T>(shape: { readAll: (values: unknown) => T[] }): Field<T[]> =>
  (value) =>
    Array.isArray(value) ? shape.readAll(value) : undefined;
