import { sodium } from '../../platform/sodium';

/** Without I, L, O and U, which people take for others. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
export const CODE_LENGTH = 24;

/** In groups of four, as people copy it. */
export const formatRecoveryCode = (code: string): string =>
  (code.match(/.{1,4}/g) ?? []).join('-');

export function newRecoveryCode(): string {
  const letters = Array.from(
    sodium.randomBytes(CODE_LENGTH),
    (byte) => ALPHABET[byte % ALPHABET.length],
  );
  return formatRecoveryCode(letters.join(''));
}

/** The bare code, however it was written down and typed: nothing else is left. */
export const normalizeRecoveryCode = (typed: string): string =>
  typed
    .toUpperCase()
    .replace(/[^0-9A-Z]/g, '')
    .replace(/O/g, '0')
    .replace(/[IL]/g, '1')
    .replace(/U/g, 'V');
