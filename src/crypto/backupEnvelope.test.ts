import { afterEach, beforeAll, expect, test, vi } from 'vitest';

import { newPhone } from '../../test/phone';
import type { BackupSecret } from './backupEnvelope';

const load = () =>
  newPhone('envelope').start(async () => ({
    ...(await import('../platform/files')),
    ...(await import('../platform/sodium')),
    ...(await import('./fileCipher')),
  }));
let app: Awaited<ReturnType<typeof load>>;
beforeAll(async () => {
  app = await load();
  await app.sodium.ready;
});
afterEach(() => void vi.restoreAllMocks());

const userId = 'c0ffee00-1111-4222-8333-444455556666';
const code = (): BackupSecret => ({
  keyId: '0123456789abcdef',
  key: app.sodium.toBase64(new Uint8Array(32).fill(5)),
});
const place = (name: string) => app.files.cacheFolder + name;
const vault = new Uint8Array(32).fill(9);

async function seal(
  database: Uint8Array,
  secret: BackupSecret,
  vaultKey: string | null = app.sodium.toBase64(vault),
): Promise<string> {
  await app.files.writeAsync(place('chats'), database);
  const createdAt = new Date().toISOString();
  const asked = { userId, createdAt, secret, vaultKey };
  await app.fileCipher.sealBackup(place('chats'), place('sealed'), asked);
  return app.files.readTextAsync(place('sealed'));
}

async function open(envelope: string | Uint8Array, secret: BackupSecret) {
  await app.files.writeAsync(place('sealed'), envelope);
  return app.fileCipher.openBackup(place('sealed'), place('opened'), {
    userId,
    secret,
  });
}

test('chats of any size come back, with the key beside them', async () => {
  const large = new Uint8Array(3 * 1_048_576 + 1).map((_, at) => at * 7);
  for (const size of [0, 1, 2, 3, 393_200, 1_048_576, large.length]) {
    const database = large.subarray(0, size);
    const envelope = await seal(database, code());
    expect(JSON.parse(envelope)).toMatchObject({ version: 3, userId });
    const opened = await open(envelope, code());
    expect(opened).toEqual({ fault: null, vaultKey: vault });
    const back = await app.files.readBytesAsync(place('opened'));
    expect(Buffer.compare(back, database), `${size} bytes`).toBe(0);
  }
  const alone = await seal(large.subarray(0, 9), code(), null);
  expect(alone).toMatch(/[\w-]"}$/);
  expect(await open(alone, code())).toEqual({ fault: null, vaultKey: null });
});

test('whatever lies in the place of a backup is told for what it is', async () => {
  const database = new Uint8Array(1_500_000).fill(3);
  const whole = await seal(database, code());
  const fields = JSON.parse(whole) as Record<string, string>;
  const middle = whole.length >> 1;
  const changed = (at: number, letter = whole[at] === 'A' ? 'B' : 'A') =>
    whole.slice(0, at) + letter + whole.slice(at + 1);
  const { nonce, ciphertext, ...others } = fields;
  const { vaultNonce, vaultKey } = JSON.parse(await seal(database, code()));
  const strange: [string, string, string | Uint8Array][] = [
    ['nothing', 'unreadable', ''],
    ['another file', 'unreadable', new Uint8Array(5_000).fill(200)],
    ['a head without an end', 'unreadable', `{"a":"${'x'.repeat(9_000_000)}`],
    ['no tail', 'unreadable', whole.slice(0, -2_000)],
    ['half a tail', 'unreadable', whole.slice(0, -9)],
    [
      'the database first',
      'unreadable',
      JSON.stringify({ ciphertext, nonce, ...others }),
    ],
    [
      'the nonce last',
      'damaged',
      JSON.stringify({ ...others, ciphertext, nonce }),
    ],
    ['a letter changed', 'damaged', changed(middle)],
    ['no letter of Base64', 'damaged', changed(middle, '*')],
    ['a quotation mark', 'damaged', changed(middle, '"')],
    [
      'some missing',
      'damaged',
      whole.slice(0, middle) + whole.slice(middle + 4),
    ],
    [
      'another vault key',
      'damaged',
      JSON.stringify({ ...fields, vaultKey: 'AAAA' }),
    ],
    [
      'the vault key of another backup',
      'damaged',
      JSON.stringify({ ...fields, vaultNonce, vaultKey }),
    ],
    ['another format', 'foreign', whole.replace('ovu-', 'old-')],
    ["somebody else's", 'foreign', whole.replace(userId, 'somebody')],
    ['another key', 'foreign', whole.replace('0123456789abcdef', 'fedcba')],
    [
      'the server’s own',
      'foreign',
      whole.replace('"version":3', '"version":2'),
    ],
  ];
  for (const [what, fault, envelope] of strange) {
    await app.files.removeAsync(place('opened'));
    expect(await open(envelope, code()), what).toEqual({ fault });
    expect(await app.files.infoAsync(place('opened')), what).toBeNull();
  }

  // The phone's own trouble says nothing about the backup.
  vi.spyOn(app.files, 'openWriterAsync').mockResolvedValue({
    write: () => Promise.reject(new Error('The disk is full')),
    close: async () => undefined,
  });
  await expect(open(whole, code())).rejects.toThrow('The disk is full');
});

test('a mistyped passphrase is told from damage', async () => {
  const passphrase = { passphrase: 'the harbour at night' };
  const mistyped = { passphrase: 'the harbour at nighT' };
  for (const vaultKey of [app.sodium.toBase64(vault), null]) {
    const whole = await seal(new Uint8Array(1_500_000), passphrase, vaultKey);
    expect(await open(whole, mistyped)).toEqual({ fault: 'locked' });
    expect((await open(whole, passphrase)).fault).toBeNull();
    const late = whole.length - 1_000;
    const changed = whole.slice(0, late) + '****' + whole.slice(late + 4);
    expect(await open(changed, passphrase)).toEqual({ fault: 'damaged' });
  }
});
