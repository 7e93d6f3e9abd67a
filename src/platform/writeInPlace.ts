/** A file that was opened in place; the compiler knows it only for workers. */
type InPlace = {
  write(bytes: Uint8Array, options: { at: number }): number;
};

/**
 * A private window doesn't fail where there is no room: it answers with another
 * number than that of the bytes, which may be larger.
 */
export function writeInPlace(
  file: InPlace,
  bytes: Uint8Array,
  at: number,
): void {
  if (file.write(bytes, { at }) !== bytes.byteLength)
    throw new DOMException('No room for the rest', 'QuotaExceededError');
}
