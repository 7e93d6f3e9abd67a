/**
 * The forms in which sealed things are stored and sent. All of this is fixed for
 * ever: every phone, companion and backup that holds something sealed needs it
 * to open it again. A new form gets a new label beside the old one.
 *
 * A binding is a text that says what a seal or signature belongs to. It is not
 * stored with it, so moved elsewhere the sealed thing no longer opens.
 */
const LABELS = {
  /** Additional data of a message text. */
  message: 'wendral-msg-v2',
  /** Signed by a device for its own key-exchange key. */
  keyExchange: 'wendral-kx-v1',
  /** Signed by a device for each chat key that it hands to another. */
  wrap: 'wendral-wrap-v1',
  /** Signed by a device for another whose keys its owner has compared. */
  compared: 'wendral-compared-v1',
  /** Signed by a device for its end of a call. */
  call: 'wendral-call-v1',
  /** Hashed together with a chat key: all who hold the same key agree on it. */
  keyCheck: 'wendral-key-check-v1',
  /** Additional data of a chat key in the phone's own database. */
  localKey: 'wendral-local-key-v1',
  /** Additional data of each chunk of a file. */
  chunk: 'wendral-chunk-v1',
  /** Hashed together with a file's pieces and the chat key: who may have changed it. */
  file: 'wendral-file-v1',
  /** Additional data of the vault key in a backup. */
  backupVault: 'wendral-backup-vault-v1',
  /** Additional data of a backup's key, sealed with the recovery code. */
  backupKey: 'wendral-backup-key-v1',
};

/** Fields never contain a line feed: they are ids, numbers and Base64. */
export function bindingOf(
  label: keyof typeof LABELS,
  ...fields: (string | number)[]
): string {
  let binding = LABELS[label];
  for (const field of fields) binding += `\n${field}`;
  return binding;
}

export function checkEpoch(epoch: number): void {
  if (!Number.isInteger(epoch) || epoch < 1)
    throw new Error('Invalid key epoch');
}

/** Message texts: the prefix, then the Base64 of nonce and cipher text. */
export const MESSAGE_V2_PREFIX = 'v2:';
/** Chat keys at rest: the prefix, the nonce, ".", the sealed key. */
export const SEALED_LOCAL_KEY_PREFIX = 'lk1:';
/** Previews: the prefix, the nonce, ":", the sealed picture. */
export const SEALED_THUMBNAIL_PREFIX = 'enc1:';

/**
 * Files in chunks. Each chunk is sealed on its own and followed by its tag; the
 * sealed chunks stand one after another, with nothing before or between. The
 * nonce of a chunk is the file's base nonce, the chunk's number in 4 bytes
 * (highest first) and a byte that is 1 for the last chunk, else 0. So chunks
 * can't be moved, left out or added, and the end can't be cut off.
 */
export const CHUNK_PLAIN_BYTES = 1_048_576;
export const CHUNK_TAG_BYTES = 16;
export const CHUNK_BASE_NONCE_BYTES = 19;

export function chunkNonce(
  baseNonce: Uint8Array,
  index: number,
  isLast: boolean,
): Uint8Array {
  if (baseNonce.length !== CHUNK_BASE_NONCE_BYTES)
    throw new Error('Invalid base nonce');
  const nonce = new Uint8Array(CHUNK_BASE_NONCE_BYTES + 5);
  nonce.set(baseNonce);
  new DataView(nonce.buffer).setUint32(CHUNK_BASE_NONCE_BYTES, index);
  nonce[CHUNK_BASE_NONCE_BYTES + 4] = isLast ? 1 : 0;
  return nonce;
}
