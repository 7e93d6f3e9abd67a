import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import fs, { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterAll, expect, test, vi } from 'vitest';

import { startServer, stopServer } from '../scripts/server.mjs';
import { ownServer } from '../test/ownServer';
import { done, newClient } from '../test/people';
import { signIn } from '../test/signIn';
import { startTemporaryServer } from '../test/temporaryServer';
import { isDue } from './jobs';
import { migrate, readMigrations } from './migrations';
import { startBackend } from './server';
import { sql } from './sql';

const folder = mkdtempSync(join(tmpdir(), 'wendral-'));
const running = new Set<ChildProcess>();
afterAll(async () => {
  for (const server of running) if (server.kill()) await once(server, 'close');
  rmSync(folder, { recursive: true, force: true });
});

/** Starts the program; answers its address, or its last words. */
async function start(settings: { port?: string; data?: string } = {}) {
  const server = spawn(
    process.execPath,
    ['--import', 'tsx', fileURLToPath(new URL('main.ts', import.meta.url))],
    {
      env: {
        ...process.env,
        BACKEND_PORT: settings.port ?? '0',
        LOCAL_DATA: settings.data ?? folder,
      },
    },
  );
  running.add(server);
  const said = await new Promise<string>((resolve) => {
    let text = '';
    const hear = (piece: Buffer) => {
      text += String(piece);
      if (text.includes('(data in')) resolve(text);
    };
    server.stdout.on('data', hear);
    server.stderr.on('data', hear);
    server.on('close', () => resolve(text));
  });
  return { server, said, url: /http:\S+/.exec(said)?.[0] ?? '' };
}

test('keeps what it has confirmed when it is killed at its work', async () => {
  const first = await start();
  const client = newClient(first.url);
  const id = await signIn(client, undefined, first.url);
  const { data } = await client.auth.getSession();
  const confirmed: string[] = [];
  const writing = (async () => {
    for (;;) {
      const details = `Report ${confirmed.length}`;
      const { error } = await client
        .from('user_reports')
        .insert({ reported_user_id: id, reason: 'other', details });
      if (error) return;
      confirmed.push(details);
      if (confirmed.length === 50) first.server.kill('SIGKILL');
    }
  })();
  await writing;

  const second = await start();
  const again = newClient(second.url);
  const refresh_token = data.session?.refresh_token ?? '';
  const renewed = await again.auth.refreshSession({ refresh_token });
  expect(renewed.data.user?.id).toBe(id);
  const dump = await (await fetch(`${second.url}/local/dump`)).text();
  const kept = dump
    .split('\n')
    .map((line) => JSON.parse(line) as { table: string; row: object })
    .filter(({ table }) => table === 'public.user_reports');
  const reports = kept.map(({ row }) => (row as { details: string }).details);
  expect(reports).toEqual(expect.arrayContaining(confirmed));
  await done(again.from('profiles').select('id').single());

  // Nobody else may take over what it holds.
  const elsewhere = join(folder, 'elsewhere');
  const port = new URL(second.url).port;
  expect((await start()).said).toMatch(/Another server is using/);
  expect((await start({ port, data: elsewhere })).said).toMatch(
    `Port ${port} is taken`,
  );
  writeFileSync(join(folder, 'file'), '');
  expect((await start({ data: join(folder, 'file') })).said).toMatch(
    /can't be written/,
  );
});

test.each([
  // Whoever guesses an empty one could sign in as anybody.
  ['secret', /secret is damaged/],
  ['database/PG_VERSION', /database in .* can't be opened/],
])('says so when the file %s was emptied', async (file, sentence) => {
  const data = mkdtempSync(join(folder, 'emptied-'));
  mkdirSync(join(data, 'database'));
  writeFileSync(join(data, file), '');
  await expect(startBackend({ folder: data })).rejects.toThrow(sentence);
});

test('says that the disk is full, and goes on when there is room again', async () => {
  const said: string[] = [];
  const log = (line: string) => said.push(line);
  const { database, stop } = await startTemporaryServer({ log });
  await database.run(sql`create table notes (text text)`);
  const write = (text: string) =>
    database.run(sql`insert into notes values (${text})`);
  await write('before');

  const noRoom = Object.assign(new Error('full'), { code: 'ENOSPC' });
  vi.spyOn(fs, 'writeSync').mockImplementation(() => {
    throw noRoom;
  });
  const none = { blocks: 1, bavail: 0, bsize: 4096 } as fs.StatsFs;
  vi.spyOn(fs, 'statfsSync').mockReturnValue(none);
  syncBuiltinESMExports();
  await expect(write('lost')).rejects.toThrow();
  expect(said.join()).toMatch(/The disk with .* is full/);
  await expect(write('lost')).rejects.toThrow(/is full/);
  await expect(startTemporaryServer()).rejects.toThrow(/is full/);
  vi.restoreAllMocks();
  syncBuiltinESMExports();

  await write('after');
  expect(await database.run(sql`select text from notes`)).toEqual([
    { text: 'before' },
    { text: 'after' },
  ]);
  await stop();
});

test('ends also when it hangs', async () => {
  vi.stubEnv('BACKEND_PORT', '0');
  vi.stubEnv('LOCAL_DATA', join(folder, 'hanging'));
  const server = startServer([]);
  vi.unstubAllEnvs();
  await once(server, 'message');
  server.kill('SIGSTOP');
  await stopServer(server);
  expect(server.signalCode).toBe('SIGKILL');
});

test('applies new steps of the schema, and says when an old one was edited', async () => {
  const { database } = await ownServer();
  const before = readMigrations(
    fileURLToPath(new URL('../supabase', import.meta.url)),
  );
  const step = (version: string, text: string) => ({
    ...{ version, text, checksum: text, isProduct: true },
  });
  const table = step('30000101000000_a', 'create table a (b int)');
  const row = step('30000101000100_b', 'insert into a values (1)');
  const broken = step('30000101000200_c', 'drop table a;\n\nselec');
  await migrate(database, [...before, table]);
  await migrate(database, [...before, table, row]);
  await expect(
    migrate(database, [...before, table, row, broken]),
  ).rejects.toThrow('_c.sql, line 3: syntax error');
  const edited = { ...row, checksum: 'd' };
  await expect(migrate(database, [...before, table, edited])).rejects.toThrow(
    /_b\.sql, which has been edited since.*--empty/,
  );

  // Empty data would take it before the others.
  const early = step('20261225080000_d', 'create table d ()');
  await expect(
    migrate(database, [...before, early, table, row]),
  ).rejects.toThrow('30000101000200_d.sql');
  const own = { ...step('0-own', 'create table own ()'), isProduct: false };
  await migrate(database, [own, ...before, table, row]);
  expect(await database.run(sql`select from own`)).toEqual([]);
});

test.each([
  ['* * * * *', true],
  ['7 * * * *', true],
  ['8 * * * *', false],
  ['*/7 9-17 * * 1,2', true],
  ['*/5 * * * *', false],
  ['23 3 * * *', false],
])('runs %s at seven past nine on a Tuesday: %s', (schedule, due) => {
  expect(isDue(schedule, new Date('2026-12-22T09:07:00Z'))).toBe(due);
});

test('answers after more refusals than fit on its stack', async () => {
  const { database } = await ownServer();
  for (let count = 0; count < 12_000; count += 1)
    await database.run(sql`select 1 / 0`).catch(() => undefined);
  expect(await database.run(sql`select 1 as answer`)).toEqual([{ answer: 1 }]);
});
