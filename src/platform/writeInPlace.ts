/** A file that was opened in place; the compiler knows it only for workers. */
type InPlace = {
  write(bytes: Uint8Array, options: { at: number }): number;
};

/** Some browsers write as much as there is room for, and leave it at that. */
export function writeInPlace(
  file: InPlace,
  bytes: Uint8Array,
  at: number,
): void {
  if (file.write(bytes, { at }) < bytes.byteLength)
    throw new DOMException('No room for the rest', 'QuotaExceededError');
}
