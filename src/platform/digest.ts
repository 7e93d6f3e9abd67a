import * as Crypto from 'expo-crypto';

import type { Digest } from './digest.types';

export const digest: Digest = {
  randomUUID: () => Crypto.randomUUID(),
  randomBytes: (count) => Crypto.getRandomBytes(count),
  sha256Async: (text) =>
    Crypto.digestStringAsync(Crypto.CryptoDigestAlgorithm.SHA256, text),
};
