/** A piece of SQL. Texts become part of one only as quoted values or names. */
export class Sql {
  constructor(readonly text: string) {}
}

export type Value = string | number | boolean | null | undefined | object;

/**
 * sql`select * from notes where owner = ${owner}`: values are written as
 * literals, pieces of SQL as they stand, objects as JSON.
 */
export function sql(parts: TemplateStringsArray, ...values: Value[]): Sql {
  let text = parts[0] ?? '';
  values.forEach((value, index) => {
    text += literal(value) + parts[index + 1];
  });
  return new Sql(text);
}

function literal(value: Value): string {
  if (value === null || value === undefined) return 'null';
  if (value instanceof Sql) return value.text;
  if (typeof value === 'number' || typeof value === 'boolean')
    return String(value);
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  // The server reads a statement up to its first zero byte.
  if (text.includes('\0')) throw new ZeroByteError();
  return `'${text.replaceAll("'", "''")}'`;
}

export class ZeroByteError extends Error {
  constructor() {
    super('invalid byte sequence for encoding "UTF8": 0x00');
  }
}

/** A column, table or function name. */
export function name(text: string): Sql {
  if (text.includes('\0')) throw new ZeroByteError();
  return new Sql(`"${text.replaceAll('"', '""')}"`);
}

export function join(pieces: Sql[], separator = ', '): Sql {
  return new Sql(pieces.map((piece) => piece.text).join(separator));
}

export const nothing = new Sql('');
