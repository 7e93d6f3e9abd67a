import { asciiDigits } from './digits';

const TYPED =
  /^(\d{4})-(\d\d?)-(\d\d?)[T\s]\s*(\d\d?):(\d\d)(?::(\d\d))?(?:\.\d+)?\s*(Z|[+-]\d\d:?\d\d)?$/i;

const twoDigits = (part = '') => part.padStart(2, '0');

/**
 * What somebody typed as 2026-10-05T18:30: this phone's time, unless they name an
 * offset. Null where there is no such day or hour. `Date` itself would take
 * "05.10.2026" for 10 May, and 30 February for 2 March.
 */
export function readTypedTime(text: string): Date | null {
  const [isTyped, year, month, day, hour, minute, second, offset = ''] =
    TYPED.exec(asciiDigits(text).trim()) ?? [];
  if (!isTyped) return null;
  const date = [year, twoDigits(month), twoDigits(day)].join('-');
  const clock = [hour, minute, second].map(twoDigits).join(':');
  const written = `${date}T${clock}`;
  const asUtc = new Date(`${written}Z`);
  if (Number.isNaN(asUtc.getTime()) || !asUtc.toISOString().startsWith(written))
    return null;
  const zone = offset.toUpperCase().replace(/(\d\d)(\d\d)$/, '$1:$2');
  const time = new Date(written + zone);
  return Number.isNaN(time.getTime()) ? null : time;
}

/** A time of this phone's, as it is typed. */
export function typedTime(time: Date): string {
  const date = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  const clock = [time.getHours(), time.getMinutes()];
  const join = (parts: number[], mark: string) =>
    parts.map((part) => twoDigits(`${part}`)).join(mark);
  return `${join(date, '-')}T${join(clock, ':')}`;
}
