import type { Digest } from './digest.types';

// The most that one call of getRandomValues gives.
const RANDOM_PIECE = 65_536;

/** Browser and Node share the web's own interface. */
export const digest: Digest = {
  randomUUID: () => crypto.randomUUID(),
  randomBytes(count) {
    const bytes = new Uint8Array(count);
    for (let at = 0; at < count; at += RANDOM_PIECE)
      crypto.getRandomValues(bytes.subarray(at, at + RANDOM_PIECE));
    return bytes;
  },
  async sha256Async(text) {
    const hash = await digest.sha256BytesAsync(new TextEncoder().encode(text));
    return [...hash].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  },
  sha256BytesAsync: async (bytes) =>
    new Uint8Array(
      // Its type asks for an unshared buffer; it takes any view.
      await crypto.subtle.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>),
    ),
};
