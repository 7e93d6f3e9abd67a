import { createHash } from 'node:crypto';
import { readFileSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import type { Database } from './database';
import { BackendError } from './errors';
import { findEarly, tooEarly } from './migrationOrder';
import { sql, Sql } from './sql';

/** One step of the schema: ours below the product's own. */
export type Migration = {
  version: string;
  text: string;
  checksum: string;
  isProduct: boolean;
};

const schemaFolder = fileURLToPath(new URL('./schema', import.meta.url));

function readAll(folder: string, isProduct: boolean): Migration[] {
  return readdirSync(folder)
    .filter((file) => file.endsWith('.sql'))
    .sort()
    .map((file) => {
      const text = readFileSync(join(folder, file), 'utf8');
      const checksum = createHash('sha256').update(text).digest('hex');
      return { version: basename(file, '.sql'), text, checksum, isProduct };
    });
}

/** Everything that makes the database what it is, in order. */
export function readMigrations(productFolder: string): Migration[] {
  return [
    ...readAll(schemaFolder, false),
    ...readAll(join(productFolder, 'migrations'), true),
  ];
}

/** Applies what the data lacks, each file whole or not at all. */
export async function migrate(
  database: Database,
  migrations: Migration[],
): Promise<void> {
  await database.run(sql`
    create schema if not exists supabase_migrations;
    create table if not exists supabase_migrations.schema_migrations (
      version text primary key,
      checksum text not null,
      applied_at timestamptz not null default now()
    )`);
  const applied = await database.run<{ version: string; checksum: string }>(
    sql`select version, checksum from supabase_migrations.schema_migrations`,
  );
  const checksums = new Map(
    applied.map(({ version, checksum }) => [version, checksum]),
  );

  for (const { version, checksum } of applied) {
    const file = migrations.find((migration) => migration.version === version);
    if (file?.checksum === checksum) continue;
    throw new BackendError(
      `The data was made with ${file ? 'another version of ' : ''}${version}.sql, ` +
        `which ${file ? 'has been edited since' : 'is gone'}. Undo that, put the ` +
        'change into a new migration, or begin with empty data: --empty',
    );
  }
  // Another database would get them in another order, and other functions by it.
  const names = (wanted: Migration[]) => wanted.map(({ version }) => version);
  const product = migrations.filter(({ isProduct }) => isProduct);
  const early = findEarly(
    names(product.filter(({ version }) => !checksums.has(version))),
    names(product.filter(({ version }) => checksums.has(version))),
  );
  if (early.length > 0) throw tooEarly(early, names(product));

  for (const { version, checksum, text } of migrations) {
    if (checksums.has(version)) continue;
    try {
      await database.run(sql`
        ${new Sql(text)};
        insert into supabase_migrations.schema_migrations (version, checksum)
        values (${version}, ${checksum})`);
    } catch (error) {
      throw new BackendError(`${version}.sql${where(error, text)}`, error);
    }
  }
  await database.startSession();
}

/** The line and message of an error, as far as Postgres tells. */
function where(error: unknown, text: string): string {
  const { message, position, where } = error as {
    message: string;
    position?: string;
    where?: string;
  };
  const line = position
    ? `, line ${text.slice(0, Number(position)).split('\n').length}`
    : '';
  return `${line}: ${message}${where ? `\n${where}` : ''}`;
}
