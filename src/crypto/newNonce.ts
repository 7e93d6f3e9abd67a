import { sodium } from '../platform/sodium';

const NONCE_BYTES = 24;

/** For everything that is sealed whole; chunks derive theirs. */
export const newNonce = (): Uint8Array => sodium.randomBytes(NONCE_BYTES);
