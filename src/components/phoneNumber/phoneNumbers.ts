import { locale } from '../../platform/locale';
import { asciiDigits, digitsOf } from '../../utils/digits';
import { COUNTRIES, countryByIso } from './countries';

const DIAL_CODES = new Set(COUNTRIES.map(({ dial }) => dial));
const LONGEST_DIAL_CODE = 3;

/** Regions whose people's address books are read with their own code. */
const REGIONS =
  'OM AE SA QA KW BH YE EG JO LB IQ SY PS SD IN PK BD LK NP PH ID US CA GB DE FR IT ES TR NG KE ET TZ UG ZA MA DZ TN';

/**
 * From how many digits on a number that begins with the own dial code is taken
 * to carry it. In these countries national numbers begin with the same digits.
 */
const COMPLETE_FROM: Record<string, number> = { 7: 11, 39: 11, 55: 12, 91: 12 };
const USUALLY_COMPLETE_FROM = 10;

/** The dial code that international digits begin with. No code begins another. */
export function dialCodeOf(digits: string): string | null {
  for (let length = 1; length <= LONGEST_DIAL_CODE; length += 1) {
    const start = digits.slice(0, length);
    if (DIAL_CODES.has(start)) return start;
  }
  return null;
}

/**
 * A typed or saved number as 8 to 15 international digits: the one form in
 * which numbers are stored, sent and compared.
 */
export function normalizePhone(
  number: string,
  defaultDialCode?: string | null,
): string | null {
  const typed = asciiDigits(number);
  const phone = withDialCode(
    digitsOf(typed),
    /^[^\d+]*\+/.test(typed),
    defaultDialCode,
  );
  return /^\d{8,15}$/.test(phone) ? phone : null;
}

function withDialCode(
  digits: string,
  hasPlus: boolean,
  dialCode?: string | null,
): string {
  if (hasPlus || digits === '') return digits;
  if (digits.startsWith('00')) return digits.slice(2);
  if (!dialCode) return digits;
  const completeFrom = COMPLETE_FROM[dialCode] ?? USUALLY_COMPLETE_FROM;
  if (digits.startsWith(dialCode) && digits.length >= completeFrom)
    return digits;
  return dialCode + digits.replace(/^0+/, '');
}

const GROUPS: Record<number, RegExp> = {
  7: /^(...)(....)$/,
  8: /^(..)(...)(...)$/,
  9: /^(..)(...)(....)$/,
  10: /^(...)(...)(....)$/,
};

/** +961 312 3456 */
export function formatPhone(phone: string | null | undefined): string {
  const digits = digitsOf(phone ?? '');
  if (!digits) return '';
  const dial = dialCodeOf(digits);
  if (!dial) return `+${digits}`;
  const national = digits.slice(dial.length);
  const groups =
    GROUPS[national.length]?.exec(national)?.slice(1) ??
    national.match(/.{1,3}/g) ??
    [];
  return [`+${dial}`, ...groups].join(' ');
}

/** The dial code of the phone's region, for address books without codes. */
export function regionDialCode(region = locale.region()): string | null {
  if (!region || !REGIONS.split(' ').includes(region)) return null;
  return countryByIso(region)?.dial ?? null;
}
