/*
 * Tests the database on real files in a temporary folder, and its queue once alone with an
 * invented connection that only notes the order of calls. What matters is that transactions keep
 * others' writes out, that values survive the way in and out, and that failures keep a kind by
 * which a full phone is recognised.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

import { afterAll, expect, test } from 'vitest';

import { isOutOfRoom } from './outOfRoom';
import { inOneQueue, type SqlConnection } from './sqliteQueue';

const folder = mkdtempSync(join(tmpdir(), 'sqlite-'));
// Must stand before the imports below, which are dynamic for this reason: static ones would load
// their modules before this line has run.
globalThis.phone = { folder, backendUrl: '' };
const { sqlite } = await import('./sqlite');
const { SqlError } = await import('./sqlError');
afterAll(() => rmSync(folder, { recursive: true }));

test("a roll-back takes no other writer's row with it", async () => {
  const db = await sqlite.openDatabaseAsync('queue.db');
  await db.execAsync('CREATE TABLE notes (text TEXT)');
  const add = 'INSERT INTO notes VALUES (?)';

  const failing = db.withTransactionAsync(async (tx) => {
    await tx.runAsync(add, ['lost with its transaction']);
    // Keeps the transaction open while the two other writes are asked for. Without a queue they
    // would land inside it and vanish with the roll-back.
    await new Promise((resolve) => setTimeout(resolve, 20));
    throw new Error('no');
  });
  // The first one is meant to fail, and the others must still be waited for before the table is
  // read.
  const [result] = await Promise.allSettled([
    failing,
    db.runAsync(add, ['written meanwhile']),
    db.withTransactionAsync((tx) => tx.runAsync(add, ['next transaction'])),
  ]);

  expect(result.status).toBe('rejected');
  expect(await db.getAllAsync('SELECT text FROM notes')).toEqual([
    { text: 'written meanwhile' },
    { text: 'next transaction' },
  ]);
});

test('nothing is written between the rows of one read', async () => {
  const steps: string[] = [];
  const step = async (name: string) => {
    steps.push(`${name} begins`);
    await new Promise((resolve) => setTimeout(resolve, 1));
    steps.push(`${name} ends`);
  };
  // Just the calls that this test needs. `execAsync` notes nothing, so only reads and the update
  // appear among the steps.
  const db = inOneQueue({
    getAllAsync: async (sql: string) => [await step(sql)],
    runAsync: step,
    execAsync: async () => undefined,
  } as unknown as SqlConnection);

  await db.withTransactionAsync(async (tx) => {
    // The job waits for reads made on `db` itself. If those waited for the transaction to end,
    // neither would ever finish.
    await Promise.all([
      db.getAllAsync('SELECT 1'),
      tx.getAllAsync('SELECT 2'),
      tx.runAsync('UPDATE'),
      db.getAllAsync('SELECT 3'),
    ]);
  });
  // The two reads overlap, the update waits until both have ended, and the read asked for after it
  // waits in turn.
  expect(steps).toEqual([
    'SELECT 1 begins',
    'SELECT 2 begins',
    'SELECT 1 ends',
    'SELECT 2 ends',
    'UPDATE begins',
    'UPDATE ends',
    'SELECT 3 begins',
    'SELECT 3 ends',
  ]);
});

test('a handle is dead after its transaction', async () => {
  const db = await sqlite.openDatabaseAsync('queue.db');
  // Carries the handle out of its transaction, which must make it useless.
  const late = await db.withTransactionAsync(async (tx) => tx);
  await expect(late.runAsync('DELETE FROM notes')).rejects.toThrow('ended');
});

test('bytes, flags and returned rows come back as they are', async () => {
  const db = await sqlite.openDatabaseAsync('values.db');
  await db.execAsync('CREATE TABLE v (a BLOB, b INTEGER, c TEXT)');
  // A write through the reading call: RETURNING gives the stored row back.
  const row = await db.getFirstAsync(
    'INSERT INTO v VALUES (?, ?, ?) RETURNING *',
    [new Uint8Array([1, 2]), true, null],
  );
  expect(row).toEqual({ a: new Uint8Array([1, 2]), b: 1, c: null });
  const { changes } = await db.runAsync('UPDATE v SET b = 2');
  expect(changes).toBe(1);

  const uri = `${pathToFileURL(folder).href}/copies/copy.db`;
  const copy = await sqlite.openFileAsync(uri);
  // `copy` is already open when its file is replaced, and the same handle must then read the new
  // content.
  await sqlite.copyDatabaseAsync(db, copy);
  expect(await copy.getFirstAsync('SELECT b FROM v')).toEqual({ b: 2 });
});

test('a full phone is told from other failures, whoever meets it', async () => {
  const db = await sqlite.openDatabaseAsync('full.db');
  // Allows two pages. With pages of 4,096 bytes the blob of 100,000 would need about 25, so each
  // insert fails as on a full disk.
  await db.execAsync('CREATE TABLE v (a); PRAGMA max_page_count = 2');
  const add = 'INSERT INTO v VALUES (zeroblob(100000))';
  // Each path to the database may meet the failure, and each has to pass it on in the same form.
  const ways = {
    run: () => db.runAsync(add),
    exec: () => db.execAsync(add),
    read: () => db.getFirstAsync(`${add} RETURNING a`),
    transaction: () => db.withTransactionAsync((tx) => tx.runAsync(add)),
  };
  for (const [way, fill] of Object.entries(ways)) {
    // Turns the rejection into a value. If the insert succeeded, its result would fail the next
    // check.
    const error: unknown = await fill().catch((thrown: unknown) => thrown);
    expect(error, way).toBeInstanceOf(SqlError);
    expect(error, way).toMatchObject({
      message: expect.stringMatching('full'),
    });
    expect(isOutOfRoom(error), way).toBe(true);
  }

  // An error of the job's own must come out as the same object, not wrapped as one of the
  // database.
  const own = new Error('what the job itself says');
  const failing = db.withTransactionAsync(() => Promise.reject(own));
  await expect(failing).rejects.toBe(own);
  // full.db is a file, so nothing can be opened inside it. This fails before there is a
  // connection, and must still give an SqlError.
  const nowhere = sqlite.openDatabaseAsync('full.db/inside.db');
  await expect(nowhere).rejects.toBeInstanceOf(SqlError);
});
