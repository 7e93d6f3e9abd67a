import { sodium } from '../platform/sodium';
import { CHUNK_BASE_NONCE_BYTES } from './formats';

const NONCE_BYTES = 24;

/** For everything that is sealed whole; chunks derive theirs. */
export const newNonce = (): Uint8Array => sodium.randomBytes(NONCE_BYTES);

/** Of a file that isn't sealed yet, in one piece or in chunks. */
export const newFileNonce = (isInChunks: boolean): string =>
  sodium.toBase64(
    sodium.randomBytes(isInChunks ? CHUNK_BASE_NONCE_BYTES : NONCE_BYTES),
  );
