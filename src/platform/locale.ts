import { getCalendars, getLocales } from 'expo-localization';

import type { Locale } from './locale.types';

export const locale: Locale = {
  languages: () =>
    getLocales().flatMap(({ languageCode }) =>
      languageCode ? [languageCode.toLowerCase()] : [],
    ),
  region: () => getLocales()[0].regionCode?.toUpperCase() ?? null,
  timeZone: () => getCalendars()[0].timeZone,
  uses24HourClock: () => getCalendars()[0].uses24hourClock === true,
};
