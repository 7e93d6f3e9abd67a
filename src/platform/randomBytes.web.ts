/**
 * To ask the system costs as much as to seal a text, however few bytes it is
 * for. Each byte is given out once and wiped here.
 */
const drawn = new Uint8Array(4_096);
let drawnUsed = drawn.length;

export function randomBytes(count: number): Uint8Array {
  if (count > drawn.length) throw new Error('Too many random bytes at once');
  if (drawnUsed + count > drawn.length) {
    crypto.getRandomValues(drawn);
    drawnUsed = 0;
  }
  const bytes = drawn.slice(drawnUsed, drawnUsed + count);
  drawn.fill(0, drawnUsed, drawnUsed + count);
  drawnUsed += count;
  return bytes;
}
