/*
 * Holds the countries with their calling codes and finds them by ISO code, by calling code or by
 * what somebody types. The table is parsed and sorted once, when the module loads, and the lookups
 * all read that one list. Since several countries can share a calling code, a small map decides
 * which of them a bare code stands for.
 */
import { sortByName } from '../../i18n/names';
import { asciiDigits, digitsOf } from '../../utils/digits';

export type Country = {
  /** Two upper-case letters. */
  iso: string;
  /** English in every language of the application. */
  name: string;
  /** Calling code without "+". */
  dial: string;
};

/**
 * One country a line, as ISO code, name and calling code. The backslash swallows the first line
 * break, which would otherwise yield a country with empty fields.
 */
const TABLE = `\
AF|Afghanistan|93
AL|Albania|355
DZ|Algeria|213
AD|Andorra|376
AO|Angola|244
AR|Argentina|54
AM|Armenia|374
AU|Australia|61
AT|Austria|43
AZ|Azerbaijan|994
BS|Bahamas|1
BH|Bahrain|973
BD|Bangladesh|880
BB|Barbados|1
BY|Belarus|375
BE|Belgium|32
BZ|Belize|501
BJ|Benin|229
BT|Bhutan|975
BO|Bolivia|591
BA|Bosnia and Herzegovina|387
BW|Botswana|267
BR|Brazil|55
BN|Brunei|673
BG|Bulgaria|359
BF|Burkina Faso|226
BI|Burundi|257
KH|Cambodia|855
CM|Cameroon|237
CA|Canada|1
CV|Cape Verde|238
CF|Central African Republic|236
TD|Chad|235
CL|Chile|56
CN|China|86
CO|Colombia|57
KM|Comoros|269
CG|Congo|242
CR|Costa Rica|506
CI|Côte d'Ivoire|225
HR|Croatia|385
CU|Cuba|53
CY|Cyprus|357
CZ|Czechia|420
DK|Denmark|45
DJ|Djibouti|253
DO|Dominican Republic|1
CD|DR Congo|243
EC|Ecuador|593
EG|Egypt|20
SV|El Salvador|503
GQ|Equatorial Guinea|240
ER|Eritrea|291
EE|Estonia|372
SZ|Eswatini|268
ET|Ethiopia|251
FJ|Fiji|679
FI|Finland|358
FR|France|33
GA|Gabon|241
GM|Gambia|220
GE|Georgia|995
DE|Germany|49
GH|Ghana|233
GI|Gibraltar|350
GR|Greece|30
GT|Guatemala|502
GN|Guinea|224
GW|Guinea-Bissau|245
GY|Guyana|592
HT|Haiti|509
HN|Honduras|504
HK|Hong Kong|852
HU|Hungary|36
IS|Iceland|354
IN|India|91
ID|Indonesia|62
IR|Iran|98
IQ|Iraq|964
IE|Ireland|353
IT|Italy|39
JM|Jamaica|1
JP|Japan|81
JO|Jordan|962
KZ|Kazakhstan|7
KE|Kenya|254
XK|Kosovo|383
KW|Kuwait|965
KG|Kyrgyzstan|996
LA|Laos|856
LV|Latvia|371
LB|Lebanon|961
LS|Lesotho|266
LR|Liberia|231
LY|Libya|218
LI|Liechtenstein|423
LT|Lithuania|370
LU|Luxembourg|352
MO|Macau|853
MG|Madagascar|261
MW|Malawi|265
MY|Malaysia|60
MV|Maldives|960
ML|Mali|223
MT|Malta|356
MR|Mauritania|222
MU|Mauritius|230
MX|Mexico|52
MD|Moldova|373
MC|Monaco|377
MN|Mongolia|976
ME|Montenegro|382
MA|Morocco|212
MZ|Mozambique|258
MM|Myanmar|95
NA|Namibia|264
NP|Nepal|977
NL|Netherlands|31
NZ|New Zealand|64
NI|Nicaragua|505
NE|Niger|227
NG|Nigeria|234
KP|North Korea|850
MK|North Macedonia|389
NO|Norway|47
OM|Oman|968
PK|Pakistan|92
PS|Palestine|970
PA|Panama|507
PG|Papua New Guinea|675
PY|Paraguay|595
PE|Peru|51
PH|Philippines|63
PL|Poland|48
PT|Portugal|351
PR|Puerto Rico|1
QA|Qatar|974
RO|Romania|40
RU|Russia|7
RW|Rwanda|250
SM|San Marino|378
SA|Saudi Arabia|966
SN|Senegal|221
RS|Serbia|381
SC|Seychelles|248
SL|Sierra Leone|232
SG|Singapore|65
SK|Slovakia|421
SI|Slovenia|386
SO|Somalia|252
ZA|South Africa|27
KR|South Korea|82
SS|South Sudan|211
ES|Spain|34
LK|Sri Lanka|94
SD|Sudan|249
SR|Suriname|597
SE|Sweden|46
CH|Switzerland|41
SY|Syria|963
TW|Taiwan|886
TJ|Tajikistan|992
TZ|Tanzania|255
TH|Thailand|66
TL|Timor-Leste|670
TG|Togo|228
TT|Trinidad and Tobago|1
TN|Tunisia|216
TR|Turkey|90
TM|Turkmenistan|993
UG|Uganda|256
UA|Ukraine|380
AE|United Arab Emirates|971
GB|United Kingdom|44
US|United States|1
UY|Uruguay|598
UZ|Uzbekistan|998
VA|Vatican City|39
VE|Venezuela|58
VN|Vietnam|84
YE|Yemen|967
ZM|Zambia|260
ZW|Zimbabwe|263`;

/**
 * Sorted by name, and searches keep this order within their groups.
 */
export const COUNTRIES: readonly Country[] = sortByName(
  TABLE.split('\n').map((line) => {
    const [iso = '', name = '', dial = ''] = line.split('|');
    return { iso, name, dial };
  }),
  (country) => country.name,
  { arabicFirst: false },
);

/** Whom people mean by a code that several countries share. */
const PREFERRED: Record<string, string> = { 1: 'US', 7: 'RU', 39: 'IT' };

/**
 * Flags are pairs of regional indicator symbols, which run from A to Z in Unicode beginning here.
 */
const REGIONAL_INDICATOR_A = 0x1f1e6;

/**
 * Expects two letters from A to Z. For "DE", D is 68 - 65 = 3 and E is 4 places after the first
 * symbol, and the pair is drawn as the German flag.
 */
export const flagEmoji = (iso: string): string =>
  [...iso.toUpperCase()]
    .map((letter) =>
      String.fromCodePoint(REGIONAL_INDICATOR_A + letter.charCodeAt(0) - 65),
    )
    .join('');

/**
 * Compares exactly, so the code must be in upper case: "de" finds nothing.
 */
export const countryByIso = (iso: string): Country | undefined =>
  COUNTRIES.find((country) => country.iso === iso);

/**
 * Takes the code with or without "+". "+39" gives Italy and not Vatican City, which shares it. The
 * whole code must match, so "391" or an empty text gives undefined.
 */
export function countryByDial(dialCode: string): Country | undefined {
  const dial = digitsOf(dialCode);
  const preferred = PREFERRED[dial];
  return preferred
    ? countryByIso(preferred)
    : COUNTRIES.find((country) => country.dial === dial);
}

/** By name, ISO code or calling code; the best matches stand first. */
export function searchCountries(query: string): readonly Country[] {
  // Digits of other scripts are turned into ASCII first, because `\d` below matches only those.
  const wanted = asciiDigits(query).trim().toLowerCase();
  if (!wanted) return COUNTRIES;
  const digits = /^\+?(\d+)$/.exec(wanted)?.[1];
  // A code still being typed is enough: "35" finds the codes 350 to 359.
  if (digits)
    return bestFirst(
      COUNTRIES.filter(({ dial }) => dial.startsWith(digits)),
      ({ dial }) => dial === digits,
    );
  // An ISO code must match in full, a name only in part. "in" puts India and Indonesia before
  // Argentina, although Argentina comes first by name.
  return bestFirst(
    COUNTRIES.filter(
      ({ iso, name }) =>
        name.toLowerCase().includes(wanted) || iso.toLowerCase() === wanted,
    ),
    ({ name }) => name.toLowerCase().startsWith(wanted),
  );
}

/**
 * Two filters instead of a sort: nobody is lost, and both groups keep the order they came in.
 */
const bestFirst = (
  countries: Country[],
  isBest: (country: Country) => boolean,
): Country[] => [
  ...countries.filter(isBest),
  ...countries.filter((country) => !isBest(country)),
];
