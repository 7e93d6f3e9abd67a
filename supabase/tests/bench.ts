import { beforeAll, expect, test, vi } from 'vitest';

import { sql } from '../../backend/sql';
import { CITIZEN_NUMBER, fillCity, storeFilesOfOthers } from '../../test/city';
import { within } from '../../test/measure';
import { ownServer } from '../../test/ownServer';
import { done, newClient } from '../../test/people';
import { newPhone } from '../../test/phone';
import { codeTextedTo, signIn } from '../../test/signIn';

const RUNS = 25;
const LARGE_TABLE = 10_000;

const { database, url } = await ownServer();
beforeAll(() => fillCity(database));

type Asked = { path: string; input: string; init?: RequestInit };

const phone = newPhone('citizen', { backendUrl: url });

/** Runs the application until it has nothing more to ask, and returns what it asked. */
async function start(number?: string): Promise<Asked[]> {
  const app = await phone.start(async () => ({
    ...(await import('../../src/features/auth/phoneCode')),
    ...(await import('../../src/platform/pushes.node')),
    ...(await import('../../src/startup/accountLifecycle')),
    ...(await import('../../src/startup/boot')),
    ...(await import('../../src/startup/startupStore')),
  }));
  const asked: Asked[] = [];
  phone.setFate((input, init) => {
    const { pathname } = new URL(input);
    if (pathname.startsWith('/rest/'))
      asked.push({ path: pathname, input, init });
    return 'arrives';
  });
  app.setPushToken('token');
  await app.boot();
  app.followAccount();
  if (number) {
    await app.sendPhoneCode(number);
    await app.verifyPhoneCode(number, await codeTextedTo(number, url));
  }
  await vi.waitUntil(() => app.useStartupStore.getState().preparedFor);
  app.useStartupStore.setState({ isInside: true });
  for (const last of ['claim_push_token', 'list_missing_keys'])
    await vi.waitUntil(() => asked.some(({ path }) => path.endsWith(last)));
  phone.end();
  return asked;
}

/** What else the machine does costs the other runs their time. */
async function fastest(job: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const since = performance.now();
    await job();
    times.push(performance.now() - since);
  }
  return Math.min(...times);
}

/** How many rows of large tables were read without an index so far. */
async function countRowsRead(): Promise<number> {
  await database.run(sql`select pg_stat_force_next_flush()`);
  const [{ rows } = { rows: 0 }] = await database.run<{ rows: number }>(sql`
    select sum(seq_tup_read)::integer as rows
    from pg_stat_user_tables join pg_class on pg_class.oid = relid
    where reltuples > ${LARGE_TABLE}`);
  return rows;
}

test('no request of a start reads a whole table', async () => {
  vi.spyOn(console, 'info').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  const state = 'granted';
  vi.stubGlobal('navigator', { permissions: { query: () => ({ state }) } });
  const starts = [
    // Each answer brings 400 messages.
    { of: 'a new phone', asked: await start(CITIZEN_NUMBER), limit: 40 },
    { of: 'a phone', asked: await start(), limit: 10 },
  ];
  vi.restoreAllMocks();

  for (const { of, asked, limit } of starts) {
    const before = await countRowsRead();
    let slowest = { ms: 0, path: '' };
    for (const { path, input, init } of asked) {
      const ms = await fastest(async () => {
        const answer = await fetch(input, { ...init, signal: null });
        await answer.text();
        expect(answer.status, path).toBeLessThan(300);
      });
      if (ms > slowest.ms) slowest = { ms, path };
    }
    const rows = (await countRowsRead()) - before;
    within(
      `slowest request as ${of} starts, ${slowest.path}`,
      slowest.ms,
      limit,
      'ms',
    );
    within('… and rows of large tables read without an index', rows, 0, 'rows');
  }
});

test('nor does a search by two letters, nor the end of a group', async () => {
  const [citizen] = await database.run<{ id: string }>(
    sql`select id from auth.users where phone = ${CITIZEN_NUMBER.slice(1)}`,
  );
  const [group] = await database.run<{ id: string }>(sql`
    select id from public.conversations join public.conversation_members
      on conversation_id = id and user_id = ${citizen?.id}
    where kind = 'group' limit 1`);
  await database.run(sql`
    set local session_replication_role = replica;
    delete from public.conversation_members
    where conversation_id = ${group?.id} and user_id <> ${citizen?.id}`);
  const role = 'authenticated';
  const caller = { role, claims: { role, sub: citizen?.id } } as const;
  const before = await countRowsRead();
  const found = await database.runAs(
    caller,
    sql`select * from public.search_profiles('ab')`,
  );
  expect(found).toHaveLength(20);
  const [left] = await database.runAs(
    caller,
    sql`select public.leave_conversation(${group?.id}) as result`,
  );
  expect(left).toEqual({ result: 'deleted' });
  const rows = (await countRowsRead()) - before;
  within('rows of large tables read without an index', rows, 0, 'rows');
});

test('what others have stored slows down neither backups, photos nor the hourly job', async () => {
  const client = newClient(url);
  const id = await signIn(client, CITIZEN_NUMBER, url);
  await database.run(sql`
    insert into storage.objects (bucket_id, name, metadata)
    select 'encrypted-backups', ${id} || '/' || n, '{"size": 1}' from generate_series(1, 5) n`);
  const backups = client.storage.from('encrypted-backups');
  const photo = { bucket: 'chat-media', paths: [`${id}/chat/photo.jpg`] };
  const jobs = {
    'listing own backups': async () =>
      expect(await done(backups.list(id))).toHaveLength(5),
    'trying a photo again': () => done(client.rpc('find_objects', photo)),
    'the hourly job': () =>
      database.run(sql`select private.expire_stored_media()`),
  };
  const measure = async () => {
    const times: number[] = [];
    for (const job of Object.values(jobs)) times.push(await fastest(job));
    return times;
  };
  const before = await measure();
  await storeFilesOfOthers(database);
  const after = await measure();
  Object.keys(jobs).forEach((name, index) =>
    within(
      `${name} takes longer beside 300,000 files of others`,
      (after[index] ?? NaN) - (before[index] ?? NaN),
      20,
      'ms',
    ),
  );
});
