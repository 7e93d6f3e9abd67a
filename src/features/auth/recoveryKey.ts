import { asciiDigits } from '../../utils/digits';

const DIGITS = 20;

/**
 * A key as the server knows it: "OVU-" and five groups of four. From paper it may
 * come without the lines between them, or in small letters.
 */
export function readRecoveryKey(typed: string): string {
  const text = asciiDigits(typed).trim().toUpperCase();
  const digits = text.replace(/[^\dA-F]/g, '');
  if (digits.length !== DIGITS) return text;
  return `OVU-${digits.match(/.{4}/g)?.join('-')}`;
}
