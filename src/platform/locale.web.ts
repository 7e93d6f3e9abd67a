import type { Locale } from './locale.types';

const REGION = /-([a-z]{2})(?=-|$)/i;

// A browser has no settings of its own for these: it goes by its languages.
export const locale: Locale = {
  languages: () =>
    navigator.languages.map((tag) => tag.replace(/-.*/, '').toLowerCase()),
  region: () => REGION.exec(navigator.language)?.[1]?.toUpperCase() ?? null,
  timeZone: () => Intl.DateTimeFormat().resolvedOptions().timeZone,
  uses24HourClock: () =>
    Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions()
      .hour12 === false,
};
