export interface Digest {
  randomUUID(): string;
  randomBytes(count: number): Uint8Array;
  /** Lower-case hexadecimal of the text's UTF-8 bytes. */
  sha256Async(text: string): Promise<string>;
  sha256BytesAsync(bytes: Uint8Array): Promise<Uint8Array>;
}
