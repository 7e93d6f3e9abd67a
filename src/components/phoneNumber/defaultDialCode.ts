import { locale } from '../../platform/locale';
import { countryByIso } from './countries';

const COUNTRY_OF_TIME_ZONE: Record<string, string> = {
  'Asia/Beirut': 'LB',
  'Asia/Muscat': 'OM',
  'Asia/Dubai': 'AE',
  'Asia/Riyadh': 'SA',
  'Asia/Qatar': 'QA',
  'Asia/Kuwait': 'KW',
  'Asia/Bahrain': 'BH',
  'Asia/Amman': 'JO',
  'Asia/Damascus': 'SY',
  'Asia/Baghdad': 'IQ',
  'Africa/Cairo': 'EG',
  'Asia/Gaza': 'PS',
  'Asia/Hebron': 'PS',
  'Asia/Aden': 'YE',
  'Europe/London': 'GB',
  'Europe/Paris': 'FR',
  'Europe/Berlin': 'DE',
  'Asia/Kolkata': 'IN',
  'Asia/Karachi': 'PK',
  'Europe/Istanbul': 'TR',
  'Asia/Tehran': 'IR',
  'Africa/Casablanca': 'MA',
  'Africa/Algiers': 'DZ',
  'Africa/Tunis': 'TN',
};

const FALLBACK = '961';

/**
 * The code that a phone number field starts with. Many phones keep an American
 * region for life, so where the clock stands counts first.
 */
export function defaultDialCode(
  timeZone = locale.timeZone(),
  region = locale.region(),
): string {
  const country =
    countryByIso(COUNTRY_OF_TIME_ZONE[timeZone ?? ''] ?? '') ??
    countryByIso(region ?? '');
  return country?.dial ?? FALLBACK;
}
