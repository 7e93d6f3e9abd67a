import type { Database, Row } from './database';
import { join, name, sql, Sql } from './sql';
import type { Caller } from './tokens';

/** Which changes a client asked for. The answer repeats it as it was. */
export type WantedChanges = {
  event: string;
  schema: string;
  table?: string;
  filter?: string;
};
export type Subscription = { id: number; wanted: WantedChanges };

type Column = { name: string; type: string; key: boolean };
type Table = { schema: string; table: string; columns: Column[] };

type Change = {
  schema: string;
  table: string;
  type: 'INSERT' | 'UPDATE' | 'DELETE';
  commit_timestamp: string;
  record: Row | null;
  old_record: Row | null;
};

/** Gets the subscriptions that a change answers, and the change to send. */
export type Listener = (ids: number[], change: object) => void;

type Follower = { caller: Caller; subscriptions: Subscription[] };

const trigger = name('local_note_change');
const tableName = ({ schema, table }: Table) =>
  sql`${name(schema)}.${name(table)}`;

/** Changes of published tables, told to those who may read the row. */
export class RowChanges {
  private readonly followers = new Map<Listener, Follower>();
  private published: Table[] = [];
  /** Kinds of changes that are told, as a trigger names them. */
  private kinds = new Sql('');
  private readonly noted = new Set<Table>();
  private lastId = 0;

  constructor(private readonly database: Database) {}

  async start(failed: (error: unknown) => void): Promise<void> {
    this.published = await this.database.run<Table>(sql`
      select schemaname as schema, tablename as table, (
        select json_agg(json_build_object('name', attname, 'type', typname,
          'key', coalesce(attnum = any (indkey), false)) order by attnum)
        from pg_attribute join pg_type t on t.oid = atttypid
          left join pg_index on indrelid = attrelid and indisprimary
        where attrelid = format('%I.%I', schemaname, tablename)::regclass
          and attnum > 0 and not attisdropped) as columns
      from pg_publication_tables where pubname = 'supabase_realtime'`);
    const [publication] = await this.database.run<{ kinds: string }>(sql`
      select concat_ws(' or ', case when pubinsert then 'insert' end,
        case when pubupdate then 'update' end,
        case when pubdelete then 'delete' end) as kinds
      from pg_publication where pubname = 'supabase_realtime'`);
    this.kinds = new Sql(publication?.kinds ?? '');
    const forgotten = this.published.map(
      (table) => sql`drop trigger if exists ${trigger} on ${tableName(table)};`,
    );
    await this.database.run(
      sql`delete from local.changes; ${join(forgotten, '')}`,
    );
    await this.database.listen('realtime_changes', () => {
      this.deliver().catch(failed);
    });
  }

  /** Numbers the wishes; tables are watched once somebody follows them. */
  async subscribe(all: WantedChanges[]): Promise<Subscription[]> {
    for (const wanted of all) {
      if (wanted.filter && !readFilter(wanted.filter))
        throw new Error(`Filter not supported here: ${wanted.filter}`);
      for (const table of this.published) {
        if (!concerns(wanted, table) || this.noted.has(table)) continue;
        this.noted.add(table);
        await this.database.run(sql`
          create or replace trigger ${trigger}
          after ${this.kinds} on ${tableName(table)}
          for each row execute function local.note_change()`);
      }
    }
    return all.map((wanted) => ({ id: (this.lastId += 1), wanted }));
  }

  follow(listener: Listener, follower: Follower): void {
    this.followers.set(listener, follower);
  }

  forget(listener: Listener): void {
    this.followers.delete(listener);
  }

  private async deliver(): Promise<void> {
    const changes = await this.database.run<{ change: Change }>(sql`
      with taken as (delete from local.changes returning *)
      select change from taken order by position`);
    for (const { change } of changes) {
      const table = this.published.find(
        ({ schema, table }) =>
          schema === change.schema && table === change.table,
      );
      if (table) await this.tellFollowers(table, change);
    }
  }

  private async tellFollowers(table: Table, change: Change): Promise<void> {
    const { record, old_record, ...rest } = change;
    const row = record ?? old_record ?? {};
    const keys = table.columns.filter(({ key }) => key);
    const content = {
      ...rest,
      errors: null,
      columns: table.columns.map(({ name, type }) => ({ name, type })),
      record: record ?? undefined,
      // Nobody can tell any more who was allowed to read the old row.
      old_record:
        old_record &&
        Object.fromEntries(keys.map(({ name }) => [name, old_record[name]])),
    };
    const isRow = join(
      keys.map((key) => sql`${name(key.name)} = ${String(row[key.name])}`),
      ' and ',
    );
    for (const [listener, { caller, subscriptions }] of this.followers) {
      const ids = subscriptions
        .filter(
          ({ wanted }) =>
            concerns(wanted, table) &&
            ['*', change.type].includes(wanted.event) &&
            (!wanted.filter || readFilter(wanted.filter)?.(row)),
        )
        .map(({ id }) => id);
      if (ids.length === 0) continue;
      const visible =
        change.type === 'DELETE' ||
        (await this.database
          .runAs(caller, sql`select from ${tableName(table)} where ${isRow}`)
          // Who may read nothing of the table is refused, and alone with that.
          .then(
            (rows) => rows.length > 0,
            () => false,
          ));
      if (visible) listener(ids, content);
    }
  }
}

const concerns = (wanted: WantedChanges, { schema, table }: Table) =>
  wanted.schema === schema &&
  (!wanted.table || wanted.table === '*' || wanted.table === table);

/** Reads `chat=eq.5` and `state=in.(open,done)`. */
function readFilter(filter: string): ((row: Row) => boolean) | undefined {
  const [, column = '', operator = '', value = ''] =
    /^(\w+)=(eq|neq|in)\.(.*)$/.exec(filter) ?? [];
  if (!column) return undefined;
  const values =
    operator === 'in' ? value.replace(/^\(|\)$/g, '').split(',') : [value];
  return (row) => values.includes(String(row[column])) === (operator !== 'neq');
}
