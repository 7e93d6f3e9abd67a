import { files } from '../platform/files';
import { sodium } from '../platform/sodium';
import {
  blocksOf,
  decryptStream,
  encryptStream,
  type Pieces,
  type Write,
} from './chunkedMedia';
import { bindingOf, CHUNK_BASE_NONCE_BYTES } from './formats';
import { newNonce } from './newNonce';

const FORMAT = 'ovu-wendral-backup';
const SALT_BYTES = 16;
/** A multiple of three, so that the Base64 of the pieces joins into that of all. */
const PIECE_BYTES = 393_216;
const PIECE_LETTERS = (PIECE_BYTES / 3) * 4;
/** What stands before and after the sealed database is far shorter. */
const MOST_BESIDE = 1_024;
const DATABASE_FOLLOWS = ',"ciphertext":"';

/** Keys are in Base64. */
export type BackupSecret =
  { passphrase: string } | { keyId: string; key: string };

export type BackupSeal = {
  userId: string;
  createdAt: string;
  secret: BackupSecret;
  vaultKey: string | null;
};

/**
 * `locked`: the secret is wrong. `foreign`: it isn't the backup that it is said to
 * be. `unreadable`: it isn't one at all.
 */
type Fault = 'locked' | 'damaged' | 'foreign' | 'unreadable';

export type OpenedEnvelope =
  { fault: null; vaultKey: Uint8Array | null } | { fault: Fault };

export class EnvelopeFault extends Error {
  constructor(readonly fault: Fault) {
    super(`The backup is ${fault}`);
  }
}

const encoder = new TextEncoder();
const decoder = new TextDecoder();

const keyOf = (secret: BackupSecret, salt: Uint8Array): Uint8Array =>
  'passphrase' in secret
    ? sodium.passwordKey(secret.passphrase, salt)
    : sodium.fromBase64(secret.key);

/** To its database, or the server could put the one of another backup beside it. */
const vaultBinding = (
  userId: string,
  secret: BackupSecret,
  baseNonce: Uint8Array,
) =>
  bindingOf(
    'backupVault',
    ...('passphrase' in secret ? [1, userId] : [3, userId, secret.keyId]),
    sodium.toBase64(baseNonce),
  );

/** Writes the Base64 of what it is given piece by piece. */
function inBase64(write: Write) {
  const piece = new Uint8Array(PIECE_BYTES);
  let filled = 0;
  async function flush(): Promise<void> {
    const letters = sodium.toBase64(piece.subarray(0, filled));
    await write(encoder.encode(letters));
    filled = 0;
  }
  return {
    async write(bytes: Uint8Array): Promise<void> {
      for (let at = 0; at < bytes.length;) {
        const part = bytes.subarray(at, at + PIECE_BYTES - filled);
        piece.set(part, filled);
        filled += part.length;
        at += part.length;
        if (filled === PIECE_BYTES) await flush();
      }
    },
    end: flush,
  };
}

/**
 * A backup is one line of JSON, with the database as one long text in it. It is
 * never in memory whole, however long somebody has been writing.
 */
export async function sealEnvelope(
  database: string,
  { userId, createdAt, secret, vaultKey }: BackupSeal,
  write: Write,
): Promise<void> {
  const size = (await files.infoAsync(database))?.size;
  if (size === undefined) throw new Error('The file is gone');
  const salt = sodium.randomBytes(SALT_BYTES);
  const baseNonce = sodium.randomBytes(CHUNK_BASE_NONCE_BYTES);
  const key = keyOf(secret, salt);
  const head = JSON.stringify({
    format: FORMAT,
    version: 'passphrase' in secret ? 1 : 3,
    userId,
    createdAt,
    ...('passphrase' in secret
      ? { salt: sodium.toBase64(salt) }
      : { keyId: secret.keyId }),
    nonce: sodium.toBase64(baseNonce),
  });
  let tail = '"}';
  if (vaultKey !== null) {
    const nonce = newNonce();
    const bound = vaultBinding(userId, secret, baseNonce);
    const vault = sodium.fromBase64(vaultKey);
    const sealed = sodium.aeadEncrypt(vault, bound, nonce, key);
    const last = {
      vaultNonce: sodium.toBase64(nonce),
      vaultKey: sodium.toBase64(sealed),
    };
    tail = `",${JSON.stringify(last).slice(1)}`;
  }

  await write(encoder.encode(head.slice(0, -1) + DATABASE_FOLLOWS));
  const text = inBase64(write);
  const pieces = files.readPieces(database, PIECE_BYTES);
  await encryptStream(key, baseNonce, size, pieces, text.write);
  await text.end();
  await write(encoder.encode(tail));
  key.fill(0);
}

async function readStart(uri: string, from: number): Promise<string> {
  for await (const piece of files.readPieces(uri, MOST_BESIDE, from))
    return decoder.decode(piece);
  return '';
}

type Fields = Record<string, unknown>;

function parse(json: string): Fields {
  try {
    const value: unknown = JSON.parse(json);
    if (typeof value === 'object' && value !== null) return { ...value };
  } catch {
    // Said below.
  }
  throw new EnvelopeFault('unreadable');
}

/** What stands around the database, and where that begins and ends. */
async function readFrame(uri: string) {
  const size = (await files.infoAsync(uri))?.size;
  if (size === undefined) throw new Error('The file is gone');
  const start = await readStart(uri, 0);
  const headLength = start.indexOf(DATABASE_FOLLOWS);
  if (headLength < 0) throw new EnvelopeFault('unreadable');
  const from = headLength + DATABASE_FOLLOWS.length;
  const endAt = Math.max(from, size - MOST_BESIDE);
  const end = await readStart(uri, endAt);
  const tailAt = end.indexOf('"');
  if (tailAt < 0) throw new EnvelopeFault('unreadable');
  return {
    head: parse(`${start.slice(0, headLength)}}`),
    tail: parse(`{"ciphertext":"${end.slice(tailAt)}`),
    from,
    to: endAt + tailAt,
  };
}

function checkHead(
  { format, version, userId, keyId }: Fields,
  expected: Pick<BackupSeal, 'userId' | 'secret'>,
): void {
  const { secret } = expected;
  const isExpected =
    format === FORMAT &&
    userId === expected.userId &&
    ('passphrase' in secret
      ? version === 1
      : version === 3 && keyId === secret.keyId);
  if (!isExpected) throw new EnvelopeFault('foreign');
}

/** A field in Base64. */
function bytesOf(value: unknown, length: number): Uint8Array {
  const bytes = bytesIn(String(value));
  if (bytes.length !== length) throw new EnvelopeFault('damaged');
  return bytes;
}

function bytesIn(letters: string): Uint8Array {
  try {
    return sodium.fromBase64(letters);
  } catch {
    throw new EnvelopeFault('damaged');
  }
}

/** The bytes that the letters between two places of a file stand for. */
async function* fromBase64(uri: string, from: number, to: number): Pieces {
  async function* letters() {
    let left = to - from;
    for await (const piece of files.readPieces(uri, PIECE_LETTERS, from)) {
      yield piece.subarray(0, left);
      left -= piece.length;
      if (left <= 0) return;
    }
  }
  for await (const block of blocksOf(letters(), PIECE_LETTERS))
    yield bytesIn(decoder.decode(block));
}

function openVaultKey(
  { vaultNonce, vaultKey }: Fields,
  binding: string,
  key: Uint8Array,
): Uint8Array | null {
  try {
    const sealed = sodium.fromBase64(String(vaultKey));
    const nonce = sodium.fromBase64(String(vaultNonce));
    return sodium.aeadDecrypt(sealed, binding, nonce, key);
  } catch {
    return null;
  }
}

/**
 * Writes the database that a backup holds, and returns the vault key beside it. The
 * server may have put anything in the backup's place: it opens whole, or the
 * fault says why not.
 */
export async function openEnvelope(
  uri: string,
  { userId, secret }: Pick<BackupSeal, 'userId' | 'secret'>,
  write: Write,
): Promise<Uint8Array | null> {
  const { head, tail, from, to } = await readFrame(uri);
  checkHead(head, { userId, secret });
  const baseNonce = bytesOf(head.nonce, CHUNK_BASE_NONCE_BYTES);
  const isTyped = 'passphrase' in secret;
  const salt = isTyped ? bytesOf(head.salt, SALT_BYTES) : new Uint8Array();
  const key = keyOf(secret, salt);
  const binding = vaultBinding(userId, secret, baseNonce);
  const vaultKey = openVaultKey(tail, binding, key);

  // Something opens with the right secret even where the rest is damaged.
  let isRight = !isTyped || vaultKey !== null;
  /** What the phone can't read or write is no fault of the backup. */
  let ownFailure: unknown = null;
  const own = (error: unknown): never => {
    ownFailure = error;
    throw error;
  };
  async function* sealed(): Pieces {
    try {
      yield* fromBase64(uri, from, to);
    } catch (error) {
      own(error);
    }
  }
  try {
    const sealedBytes = Math.floor(((to - from) * 3) / 4);
    await decryptStream(
      key,
      baseNonce,
      sealedBytes,
      sealed(),
      async (plain) => {
        isRight = true;
        await Promise.resolve(write(plain)).catch(own);
      },
    );
  } catch (error) {
    if (error === ownFailure) throw error;
    throw new EnvelopeFault(isRight ? 'damaged' : 'locked');
  } finally {
    key.fill(0);
  }
  if (tail.vaultKey !== undefined && vaultKey === null)
    throw new EnvelopeFault('damaged');
  return vaultKey;
}
