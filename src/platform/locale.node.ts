import type { Locale } from './locale.types';
import { phone } from './phone.node';

const locales = () =>
  (phone.languages ?? ['en']).map((tag) => new Intl.Locale(tag));

export const locale: Locale = {
  languages: () => locales().map(({ language }) => language),
  region: () => locales()[0]?.region ?? null,
  timeZone: () => Intl.DateTimeFormat().resolvedOptions().timeZone,
  uses24HourClock: () => phone.uses24HourClock ?? false,
};
