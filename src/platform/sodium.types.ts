export type KeyPair = { publicKey: Uint8Array; privateKey: Uint8Array };

/**
 * libsodium, as far as the application uses it. Before `ready` has settled it
 * opens texts and keys, draws random bytes and knows Base64, no more. Malformed
 * input throws, and so does everything that doesn't open; there is no half success.
 *
 * `aead` is crypto_aead_xchacha20poly1305_ietf: a key of 32 bytes, a nonce of
 * 24, and a cipher text that ends with a tag of 16. Additional data is always
 * text, taken as UTF-8: the phone's binding accepts nothing else.
 *
 * `room`: memory that the result may be written into, so that a long file
 * doesn't leave a trail of used pieces. The result can be a view of it.
 */
export interface Sodium {
  readonly ready: Promise<void>;
  /** From the system's secure random source. */
  randomBytes(count: number): Uint8Array;

  aeadEncrypt(
    message: Uint8Array,
    additionalData: string,
    nonce: Uint8Array,
    key: Uint8Array,
    room?: Uint8Array,
  ): Uint8Array;
  aeadDecrypt(
    sealed: Uint8Array,
    additionalData: string,
    nonce: Uint8Array,
    key: Uint8Array,
    room?: Uint8Array,
  ): Uint8Array;
  /**
   * Text to text, without the steps between that cost more than the cipher:
   * the Base64 of the nonce followed by the cipher text.
   */
  aeadEncryptText(
    text: string,
    additionalData: string,
    nonce: Uint8Array,
    key: Uint8Array,
  ): string;
  aeadDecryptText(
    sealed: string,
    additionalData: string,
    key: Uint8Array,
  ): string;

  /** X25519, for sealed boxes. */
  boxKeyPair(): KeyPair;
  boxSeal(message: Uint8Array, publicKey: Uint8Array): Uint8Array;
  boxSealOpen(sealed: Uint8Array, keys: KeyPair): Uint8Array;

  /** Ed25519. What is signed is always text, too. */
  signKeyPair(): KeyPair;
  signDetached(message: string, privateKey: Uint8Array): Uint8Array;
  signVerifyDetached(
    signature: Uint8Array,
    message: string,
    publicKey: Uint8Array,
  ): boolean;

  /** BLAKE2b, 32 bytes. */
  hash(text: string): Uint8Array;
  /**
   * A key of 32 bytes from what a person typed, by Argon2id: 64 MiB and long
   * enough to be noticed, so `fileCipherAside` calls it. The salt has 16 bytes.
   */
  passwordKey(password: string, salt: Uint8Array): Uint8Array;

  /**
   * URL-safe and without padding. Decoding takes exactly what encoding gives:
   * every other text throws.
   */
  toBase64(bytes: Uint8Array): string;
  fromBase64(text: string): Uint8Array;
  /** With "+", "/" and padding, as pictures in texts have it. */
  toStandardBase64(bytes: Uint8Array): string;
  fromStandardBase64(text: string): Uint8Array;
}
