import { createHash } from 'node:crypto';
import { readFileSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';

import type { Database } from './database';
import { BackendError } from './errors';
import { sql, Sql } from './sql';

/** One step of the schema: ours below the product's own. */
export type Migration = { version: string; text: string; checksum: string };

const schemaFolder = fileURLToPath(new URL('./schema', import.meta.url));

function read(path: string): Migration {
  const text = readFileSync(path, 'utf8');
  const checksum = createHash('sha256').update(text).digest('hex');
  return { version: basename(path, '.sql'), text, checksum };
}

function readAll(folder: string): Migration[] {
  return readdirSync(folder)
    .filter((file) => file.endsWith('.sql'))
    .sort()
    .map((file) => read(join(folder, file)));
}

/** Everything that makes the database what it is, in order. */
export function readMigrations(productFolder: string): Migration[] {
  return [
    ...readAll(schemaFolder),
    ...readAll(join(productFolder, 'migrations')),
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
