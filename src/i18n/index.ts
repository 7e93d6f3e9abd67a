import { useSyncExternalStore } from 'react';

import { layoutDirection } from '../platform/layoutDirection';
import { locale } from '../platform/locale';
import { secureStore } from '../platform/secureStore';
import { en } from './en';
import type { Language, Translate } from './types';

/** Belongs to the phone: every account on it speaks the same language. */
const CHOICE_KEY = 'ovu_language';

const RTL_LANGUAGES: readonly Language[] = ['ar'];

type Table = Record<string, Record<string, string> | undefined>;

/** What `Translate` is once the compiler has checked a call. */
type Lookup = (
  section: string,
  key: string,
  values?: Record<string, string | number>,
) => string;

type Translation = { t: Translate; language: Language; isRtl: boolean };

type LanguageChange = { requiresRestart: boolean };

// Arabic is read only where it is spoken.
const tables: Record<Language, () => Promise<Table> | Table> = {
  en: () => en,
  ar: async () => (await import('./ar')).ar,
};

const isLanguage = (code: string | null): code is Language =>
  code === 'en' || code === 'ar';

export const isRtlLanguage = (language: Language): boolean =>
  RTL_LANGUAGES.includes(language);

let chosen: Language | null = null;
let current = translationOf('en', en);
const listeners = new Set<(language: Language) => void>();

/** Follows a change of language at the next call; screens use `useTranslation`. */
export const t = ((section, key, values) =>
  (current.t as Lookup)(section, key, values)) as Lookup as Translate;

export const getLanguage = (): Language => current.language;
export const isRtl = (): boolean => current.isRtl;
export const isFollowingDeviceLanguage = (): boolean => chosen === null;

/** Redraws the screen in the new language when it changes. */
export const useTranslation = (): Translation =>
  useSyncExternalStore(subscribeToLanguage, () => current);

export function subscribeToLanguage(
  listener: (language: Language) => void,
): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

let started: Promise<void> | null = null;

/** Loads the texts once, for whoever needs them first. */
export function initI18n(): Promise<void> {
  started ??= start();
  return started;
}

function readChoice(): Language | null {
  try {
    const stored = secureStore.getItem(CHOICE_KEY);
    return isLanguage(stored) ? stored : null;
  } catch {
    return null; // The start must not fail for it.
  }
}

async function start(): Promise<void> {
  chosen = readChoice();
  await speak(chosen).catch((error: unknown) => {
    console.warn('[i18n] texts not loaded, staying with English', error);
  });
  tellListeners();
}

export async function setLanguage(language: Language): Promise<LanguageChange> {
  const change = await speak(language);
  chosen = language;
  await secureStore.setItemAsync(CHOICE_KEY, language).catch(ignored);
  tellListeners();
  return change;
}

export async function followDeviceLanguage(): Promise<LanguageChange> {
  const change = await speak(null);
  chosen = null;
  await secureStore.deleteItemAsync(CHOICE_KEY).catch(ignored);
  tellListeners();
  return change;
}

// The choice holds in memory; the next start uses what is stored.
const ignored = () => {};

function tellListeners() {
  for (const listener of listeners) listener(current.language);
}

function deviceLanguage(): Language {
  return locale.languages().find(isLanguage) ?? 'en';
}

/** Null: as the phone does. */
async function speak(choice: Language | null): Promise<LanguageChange> {
  const language = choice ?? deviceLanguage();
  const table = await tables[language]();
  const requiresRestart = isRtlLanguage(language) !== current.isRtl;
  current = translationOf(language, table);
  const { isRtl } = current;
  layoutDirection.follow(language, { isRtl, isChosen: choice !== null });
  return { requiresRestart };
}

function translationOf(language: Language, table: Table): Translation {
  const isRtl = isRtlLanguage(language);
  const translate: Lookup = (section, key, values) => {
    const text = table[section]?.[key] ?? (en as Table)[section]?.[key] ?? key;
    if (!values) return text;
    const filled = text.replace(PLACEHOLDER, (placeholder, name: string) => {
      const value = values[name];
      if (value === undefined) return placeholder;
      return isRtl ? isolatePhone(String(value)) : String(value);
    });
    return keepDirection(text, filled, isRtl);
  };
  return { t: translate as Translate, language, isRtl };
}

const PLACEHOLDER = /\{\{(\w+)\}\}/g;
const FIRST_LETTER = /[a-z\u00c0-\u024f]|([\u05d0-\u08ff\ufb1d-\ufefc])/i;

/**
 * Texts run as their first letter does. A sentence that begins with a name in the
 * other script would have its words in the wrong order.
 */
function keepDirection(text: string, filled: string, isRtl: boolean): string {
  const first = FIRST_LETTER.exec(filled);
  if (!first || (first[1] !== undefined) === isRtl) return filled;
  const hasWords = FIRST_LETTER.test(text.replace(PLACEHOLDER, ''));
  return hasWords ? (isRtl ? '\u200f' : '\u200e') + filled : filled;
}

/**
 * Keeps the "+" in front of its number inside a text that runs from right to
 * left.
 */
function isolatePhone(value: string): string {
  return /^\+\d[\d\s]*$/.test(value) ? `\u2066${value}\u2069` : value;
}
