import { kindOf } from '../database/messageKinds';
import { t } from '../i18n';

/** What a kind of message is called; null where it has no name. */
export function typeLabel(type: string): string | null {
  const { label } = kindOf(type);
  return label && t('preview', label);
}

export const marked = (mark: string, words: string): string =>
  mark ? `${mark} ${words}` : words;
