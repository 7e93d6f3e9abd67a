import * as Crypto from 'expo-crypto';

import type { Digest } from './digest.types';

export const digest: Digest = {
  randomUUID: () => Crypto.randomUUID(),
  randomBytes: (count) => Crypto.getRandomBytes(count),
  sha256Async: (text) =>
    Crypto.digestStringAsync(Crypto.CryptoDigestAlgorithm.SHA256, text),
  sha256BytesAsync: async (bytes) =>
    new Uint8Array(
      // Its type asks for an unshared buffer; it takes any view.
      await Crypto.digest(
        Crypto.CryptoDigestAlgorithm.SHA256,
        bytes as Uint8Array<ArrayBuffer>,
      ),
    ),
};
