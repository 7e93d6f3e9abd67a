import type { Catalog, ForeignKey, Procedure, Relation } from './catalog';
import type { Database } from './database';
import {
  columnSql,
  parseFilters,
  parseOrder,
  parseSelect,
  RestError,
  type Selected,
} from './restQuery';
import { join, name, nothing, sql, Sql, ZeroByteError } from './sql';
import { TokenError, type Caller, type Tokens } from './tokens';

type Answer = {
  body: string | null;
  found: number;
  total: number | null;
  status?: number | null;
};

/** What the client wants back, from its `Accept` and `Prefer` headers. */
type Wish = { one: boolean; rows: boolean; count: boolean; prefer: string };

/** Tables, views and procedures of the public schema, one statement a request. */
export class Rest {
  constructor(
    private readonly database: Database,
    private readonly tokens: Tokens,
    private readonly catalog: Catalog,
  ) {}

  async answer(request: Request, url: URL): Promise<Response> {
    let caller: Caller | undefined;
    try {
      caller = this.tokens.caller(request.headers);
      return await this.handle(request, url, caller);
    } catch (error) {
      return refusal(error, caller?.role === 'anon');
    }
  }

  private async handle(request: Request, url: URL, caller: Caller) {
    const [, procedure, table] =
      /^\/rest\/v1\/(?:rpc\/([^/]+)|([^/]+))$/.exec(url.pathname) ?? [];
    const profile =
      request.headers.get('accept-profile') ??
      request.headers.get('content-profile');
    if (profile && profile !== 'public')
      throw new RestError(406, 'PGRST106', `Invalid schema: ${profile}`);
    const prefer = request.headers.get('prefer') ?? '';
    const writes = request.method !== 'GET' && request.method !== 'HEAD';
    const wish: Wish = {
      one: (request.headers.get('accept') ?? '').includes('pgrst.object'),
      rows: procedure
        ? true
        : writes
          ? prefer.includes('return=representation')
          : request.method === 'GET',
      count: prefer.includes('count=exact'),
      prefer,
    };
    const body = writes ? await request.text() : '';
    if (procedure) {
      const called = this.findProcedure(procedure, body || '{}');
      const statement = this.call(called, body || '{}', url, wish);
      const [answer] = await this.database.runAs<Answer>(caller, statement);
      if (called.returns === 'nothing') return respond(204);
      return rows(answer?.status ?? 200, answer);
    }
    const relation = this.relation(decodeURIComponent(table ?? ''));
    const statement = this.statement(request.method, relation, url, body, wish);
    const [answer] = await this.database.runAs<Answer>(caller, statement);
    if (!writes) return rows(200, answer, url);
    if (request.method === 'POST') return rows(201, answer);
    return wish.rows ? rows(200, answer) : respond(204);
  }

  private statement(
    method: string,
    relation: Relation,
    url: URL,
    body: string,
    wish: Wish,
  ): Sql {
    const query = url.searchParams;
    const selected = parseSelect(query.get('select') ?? '*');
    const table = sql`public.${name(relation.name)}`;
    if (method === 'GET' || method === 'HEAD')
      return this.read(
        sql`${table} as source`,
        relation,
        selected,
        query,
        wish,
      );

    const returning = wish.rows
      ? sql`returning ${this.columnsFor(relation, selected)}`
      : nothing;
    const write = this.write(method, relation, table, body, query, wish);
    if (!wish.rows) return sql`${write}; select null as body, 0 as found`;
    const none = new URLSearchParams();
    return sql`with source as (${write} ${returning})
      ${this.read(sql`source`, relation, selected, none, wish)}`;
  }

  private write(
    method: string,
    relation: Relation,
    table: Sql,
    body: string,
    query: URLSearchParams,
    wish: Wish,
  ): Sql {
    const target = name(relation.name);
    if (method === 'DELETE')
      return sql`delete from ${table} where ${parseFilters(target, query)}`;

    const { columns, list } = readBody(body, query.get('columns'));
    const definition = join(
      columns.map((column) => {
        const type = relation.columns.find(({ name }) => name === column)?.type;
        if (!type)
          throw new RestError(
            400,
            'PGRST204',
            `Could not find the '${column}' column of '${relation.name}' in the schema cache`,
          );
        return sql`${name(column)} ${new Sql(type)}`;
      }),
    );
    const names = join(columns.map(name));
    const given = list
      ? sql`json_to_recordset(${body}) as given(${definition})`
      : sql`json_to_record(${body}) as given(${definition})`;

    if (method === 'PATCH') {
      if (columns.length === 0)
        throw new RestError(400, 'PGRST100', 'Nothing to change');
      const changes = join(
        columns.map((column) => sql`${name(column)} = given.${name(column)}`),
      );
      return sql`update ${table} set ${changes} from ${given}
        where ${parseFilters(target, query)}`;
    }
    if (method !== 'POST')
      throw new RestError(
        405,
        'PGRST117',
        `Unsupported HTTP method: ${method}`,
      );
    if (columns.length === 0 && !list)
      return sql`insert into ${table} default values`;

    let conflict = nothing;
    if (wish.prefer.includes('resolution=')) {
      const keys =
        query.get('on_conflict')?.split(',').map(unquoted) ??
        relation.primaryKey;
      const merged = columns.map(
        (column) => sql`${name(column)} = excluded.${name(column)}`,
      );
      const deed = wish.prefer.includes('resolution=merge-duplicates')
        ? sql`do update set ${join(merged)}`
        : sql`do nothing`;
      conflict = sql`on conflict (${join(keys.map(name))}) ${deed}`;
    }
    return sql`insert into ${table} (${names})
      select ${names} from ${given} ${conflict}`;
  }

  private call(procedure: Procedure, body: string, url: URL, wish: Wish): Sql {
    const given = Object.keys(JSON.parse(body) as object);
    const parameters = procedure.parameters.filter((parameter) =>
      given.includes(parameter.name),
    );
    const definition = join(
      parameters.map(
        (parameter) => sql`${name(parameter.name)} ${new Sql(parameter.type)}`,
      ),
    );
    const values = join(
      parameters.map(
        ({ name: key }) => sql`${name(key)} => given.${name(key)}`,
      ),
    );
    const called = sql`public.${name(procedure.name)}(${values})`;
    const from =
      parameters.length > 0
        ? sql`json_to_record(${body}) as given(${definition}), lateral ${called}`
        : called;
    if (procedure.returns === 'row') {
      const selected = parseSelect(url.searchParams.get('select') ?? '*');
      const one = wish.one || !procedure.many;
      return sql`with source as (select result.* from ${from} as result)
        ${this.read(sql`source`, undefined, selected, url.searchParams, { ...wish, one })}`;
    }
    const value = procedure.many
      ? sql`coalesce(json_agg(result.value), '[]')`
      : sql`coalesce(to_json(result.value), 'null')`;
    // A procedure that has to keep what it wrote answers a refusal by its status.
    return sql`select ${value}::text as body,
      nullif(current_setting('response.status', true), '')::int as status
      from ${from} as result(value)`;
  }

  /** Reads rows as JSON, with everything that the request says about them. */
  private read(
    from: Sql,
    relation: Relation | undefined,
    selected: Selected[],
    query: URLSearchParams,
    wish: Wish,
  ): Sql {
    const source = sql`source`;
    const { columns, joins, conditions } = this.selection(
      source,
      relation,
      selected,
    );
    const filters = [parseFilters(source, query), ...conditions];
    const where = sql`from ${from} ${joins} where ${join(filters, ' and ')}`;
    const total = wish.count ? sql`(select count(*) ${where})` : sql`null`;
    if (!wish.rows)
      return sql`select null as body, 0 as found, ${total}::int as total`;
    const found = sql`(select ${columns} ${where} ${parseOrder(source, query)}) as item`;
    if (wish.one)
      return sql`select local.expect_one(count(*)), 1 as found,
        (json_agg(item) -> 0)::text as body, ${total}::int as total from ${found}`;
    return sql`select coalesce(json_agg(item), '[]')::text as body,
      count(*)::int as found, ${total}::int as total from ${found}`;
  }

  private selection(
    source: Sql,
    relation: Relation | undefined,
    selected: Selected[],
    depth = 0,
  ): { columns: Sql; joins: Sql; conditions: Sql[] } {
    const joins: Sql[] = [];
    const conditions: Sql[] = [];
    const columns = selected.map((item, index) => {
      if (item.kind === 'everything') return sql`${source}.*`;
      if (item.kind === 'column') {
        const last = item.path.at(-1)?.replace(/^->>?/, '');
        const value = columnSql(source, item.column, item.path);
        const cast = item.cast ? sql`::${name(item.cast)}` : nothing;
        return sql`${value}${cast} as ${name(item.as ?? last ?? item.column)}`;
      }
      const { key, many } = this.relationship(relation, item);
      const target = name(`related_${depth}_${index}`);
      const row = name(`row_${depth}_${index}`);
      const inner = this.selection(
        row,
        this.relation(many ? key.from : key.to),
        item.selected,
        depth + 1,
      );
      const [ours, theirs] = many
        ? [key.referenced, key.columns]
        : [key.columns, key.referenced];
      const match = ours.map(
        (column, at) =>
          sql`${row}.${name(theirs[at] ?? '')} = ${source}.${name(column)}`,
      );
      const rows = sql`select ${inner.columns}
        from public.${name(many ? key.from : key.to)} as ${row} ${inner.joins}
        where ${join([...match, ...inner.conditions], ' and ')}`;
      if (!many) {
        const kind = item.required ? sql`join` : sql`left join`;
        joins.push(sql`${kind} lateral (${rows}) as ${target} on true`);
        return sql`row_to_json(${target}.*) as ${name(item.as)}`;
      }
      joins.push(
        sql`cross join lateral (select coalesce(json_agg(r), '[]') as list, count(*) as found
          from (${rows}) as r) as ${target}`,
      );
      if (item.required) conditions.push(sql`${target}.found > 0`);
      return sql`${target}.list as ${name(item.as)}`;
    });
    return { columns: join(columns), joins: join(joins, ' '), conditions };
  }

  private relation(relation: string): Relation {
    const found = this.catalog.relations.get(relation);
    if (found) return found;
    throw new RestError(
      404,
      'PGRST205',
      `Could not find the table 'public.${relation}' in the schema cache`,
    );
  }

  /** The one foreign key by which a related table can be meant. */
  private relationship(
    relation: Relation | undefined,
    item: Extract<Selected, { kind: 'related' }>,
  ): { key: ForeignKey; many: boolean } {
    const hinted = (key: ForeignKey) =>
      !item.hint || key.name === item.hint || key.columns.includes(item.hint);
    const found = this.catalog.foreignKeys.flatMap((key) => {
      if (!hinted(key)) return [];
      const both = [];
      if (key.from === relation?.name && key.to === item.relation)
        both.push({ key, many: false });
      if (key.to === relation?.name && key.from === item.relation)
        both.push({ key, many: true });
      return both;
    });
    const [only] = found;
    if (only && found.length === 1) return only;
    const pair = `'${relation?.name ?? 'the result'}' and '${item.relation}'`;
    throw only
      ? new RestError(
          300,
          'PGRST201',
          `Could not embed because more than one relationship was found for ${pair}`,
          found.map(({ key }) => key.name).join(', '),
        )
      : new RestError(
          400,
          'PGRST200',
          `Could not find a relationship between ${pair} in the schema cache`,
        );
  }

  /**
   * The columns that a write must hand back. Naming no others keeps to the
   * caller's rights, as a returned column has to be readable.
   */
  private columnsFor(relation: Relation, selected: Selected[]): Sql {
    const target = name(relation.name);
    if (selected.some(({ kind }) => kind === 'everything'))
      return sql`${target}.*`;
    const columns = selected.flatMap((item) => {
      if (item.kind === 'everything') return [];
      if (item.kind === 'column') return [item.column];
      const { key, many } = this.relationship(relation, item);
      return many ? key.referenced : key.columns;
    });
    return join(
      [...new Set(columns)].map((column) => sql`${target}.${name(column)}`),
    );
  }

  private findProcedure(procedure: string, body: string): Procedure {
    const given = Object.keys(JSON.parse(body) as object);
    const found = this.catalog.procedures.find(
      ({ name, parameters }) =>
        name === procedure &&
        given.every((key) => parameters.some(({ name }) => name === key)) &&
        parameters.every(
          ({ name, optional }) => optional || given.includes(name),
        ),
    );
    if (found) return found;
    const parameters = given.length > 0 ? `(${given.join(', ')})` : '';
    throw new RestError(
      404,
      'PGRST202',
      `Could not find the function public.${procedure}${parameters || ' without parameters'} in the schema cache`,
      `Searched for the function public.${procedure} ${
        parameters
          ? `with parameters ${given.join(', ')}`
          : 'without parameters'
      }, but no matches were found in the schema cache.`,
    );
  }
}

const unquoted = (text: string) => text.trim().replace(/^"(.*)"$/, '$1');

/** The columns that a written body names: those of the first row count. */
function readBody(body: string, named: string | null) {
  let content: unknown;
  try {
    content = JSON.parse(body || '{}');
  } catch {
    throw new RestError(400, 'PGRST102', 'Empty or invalid json');
  }
  const list = Array.isArray(content);
  const first: unknown = Array.isArray(content) ? content[0] : content;
  const columns = named?.split(',').map(unquoted) ?? Object.keys(first ?? {});
  return { columns, list };
}

function respond(status: number, body: object | null = null): Response {
  return new Response(body && JSON.stringify(body), {
    status,
    headers: { 'content-type': 'application/json; charset=utf-8' },
  });
}

function rows(status: number, answer: Answer | undefined, url?: URL): Response {
  const { body = null, found = 0, total = null } = answer ?? {};
  const start = Number(url?.searchParams.get('offset') ?? 0);
  const range = found > 0 ? `${start}-${start + found - 1}` : '*';
  return new Response(body, {
    status,
    headers: {
      'content-type': 'application/json; charset=utf-8',
      'content-range': `${range}/${total ?? '*'}`,
    },
  });
}

type PostgresError = {
  code: string;
  message: string;
  detail?: string;
  hint?: string;
};

const isPostgresError = (error: unknown): error is PostgresError =>
  error instanceof Error && 'code' in error && typeof error.code === 'string';

/** HTTP status by error code or class; everything else is the request's fault. */
const statuses: [code: RegExp, status: number][] = [
  [/^(23503|23505)$/, 409],
  [/^25006$/, 405],
  [/^(42883|42P01)$/, 404],
  [/^42P17$/, 500],
  [/^P0001$/, 400],
  [/^(08|53)/, 503],
  [/^(0L|0P|28)/, 403],
  [/^(09|25|2D|38|39|3B|40|54|55|57|58|F0|HV|P0|XX)/, 500],
];

/** Answers an error the way the hosted REST interface words it. */
function refusal(error: unknown, anonymous: boolean): Response {
  if (error instanceof RestError) {
    const { status, code, message, details, hint } = error;
    return respond(status, { code, details, hint, message });
  }
  if (error instanceof TokenError) {
    const code = error.expired ? 'PGRST303' : 'PGRST301';
    const { message } = error;
    return respond(401, { code, details: null, hint: null, message });
  }
  if (error instanceof ZeroByteError)
    return respond(400, { code: '22021', message: error.message });
  if (!isPostgresError(error)) throw error;

  const { code, message, detail: details = null, hint = null } = error;
  if (code === 'PGRST') {
    const { status } = JSON.parse(details ?? '{}') as { status: number };
    return respond(status, JSON.parse(message) as object);
  }
  const own = /^PT(\d{3})$/.exec(code);
  const status = own
    ? Number(own[1])
    : code === '42501'
      ? anonymous
        ? 401
        : 403
      : (statuses.find(([pattern]) => pattern.test(code))?.[1] ?? 400);
  return respond(status, { code, details, hint, message });
}
